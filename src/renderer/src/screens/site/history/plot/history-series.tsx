/*
 * Draws the lines of both periods over a shared scale, with a slider on top that moves the cursor.
 * Days are matched by index, so a place across the drawing stands for one day of each period. The
 * stretched SVG holds lines and areas, while names, dots and the tooltip are HTML placed by
 * percentage, which keeps them from being stretched along. The drawn parts are hidden from screen
 * readers, for whom the slider tells the day in words.
 */
import { useId } from 'react';
import { dayLabel, type HistoryMetric, metricValue } from '#shared/history/history-metrics.ts';
import type { HistoryDay, SiteHistory } from '#shared/history/site-history.ts';
import { type Known, type KnownRun, knownRuns } from '#shared/timeline/known-values.ts';
import { DaySlider } from '../day/day-slider.tsx';
import { quarterDays } from '../day/quarter-days.ts';
import type { DayCursor } from '../day/use-day-cursor.ts';
import { isChange } from '../signals/event-names.ts';
import { axisLabel, dayInWords } from './day-values.ts';
import { finalDays } from './final-days.ts';
import styles from './history-series.module.css';
import { type NamePlace, namePlaces } from './name-place.ts';
import { BASELINE, HEIGHT, type PlotScale, plotScale, WIDTH } from './plot-scale.ts';
import { SingleValue } from './single-value.tsx';

interface HistorySeriesProps {
  report: SiteHistory;
  metric: HistoryMetric;
  cursor: DayCursor;
  onInspect(date: string): void;
}

/** Both periods of a metric, the first day of one above the first day of the other. */
export function HistorySeries({ report, metric, cursor, onInspect }: HistorySeriesProps) {
  const { days, previous, current } = report;
  const { day } = cursor;
  const now = valuesOf(current.daily, metric);
  const then = valuesOf(previous.daily, metric);
  // Both periods go into one scale, so that equal heights mean equal values.
  const scale = plotScale(metric.key, [...now, ...then]);
  // Several changes on one date leave a single mark.
  const changes = new Set(current.signals.events.filter(isChange).map(({ date }) => date));
  // Turns dates into places: in a period from 11 Nov, a change on 15 Nov is at 4.
  const marked = current.daily.flatMap(({ date }, index) => (changes.has(date) ? [index] : []));
  const names = namePlaces(now, then, scale.y, marked);
  // With 28 days, index 0 is at 0% and 27 at 100%. A single day would divide by zero, which is why
  // the owner draws that case another way.
  const across = (index: number) => `${(100 * index) / (days - 1)}%`;

  return (
    <div className={styles.plot}>
      <div className={styles.values} aria-hidden="true">
        {scale.ticks.map(({ y, value }) => (
          <span key={y} style={{ top: y }}>
            {axisLabel(metric.key, value)}
          </span>
        ))}
      </div>
      <div className={styles.drawing}>
        <Unread now={now} final={finalDays(report, metric)} across={across} />
        <Lines now={now} then={then} scale={scale} marked={marked} />
        <div aria-hidden="true">
          {marked.map((index) => (
            <span key={index} className={styles.changed} style={{ left: across(index) }}>
              ◆
            </span>
          ))}
          <LineName place={names.selected} across={across} kind="now">
            Selected
          </LineName>
          <LineName place={names.comparison} across={across} kind="then">
            Comparison
          </LineName>
          <i className={styles.guide} style={{ left: across(day) }} />
          <Dot value={then[day]!} scale={scale} left={across(day)} kind="then" />
          <Dot value={now[day]!} scale={scale} left={across(day)} kind="now" />
          <p
            className={styles.tooltip}
            data-side={day >= days / 2 ? 'before' : 'after'}
            style={{ left: across(day) }}
          >
            <DayValue day={current.daily[day]!} metric={metric} />
            <DayValue day={previous.daily[day]!} metric={metric} />
          </p>
        </div>
        <DaySlider
          label={`Inspect daily ${metric.label.toLowerCase()}`}
          valueText={dayInWords(report, metric, day)}
          days={days}
          cursor={cursor}
          shape="points"
          onInspect={() => onInspect(current.daily[day]!.date)}
        />
      </div>
      <div className={styles.dates} aria-hidden="true">
        {quarterDays(days).map((index) => (
          <span key={index} style={{ left: across(index) }}>
            {dayLabel(current.daily[index]!.date)}
          </span>
        ))}
      </div>
    </div>
  );
}

/**
 * Keeps null for a day without a reading, so that an index still points to the same day.
 */
function valuesOf(daily: readonly HistoryDay[], { key }: HistoryMetric): Known[] {
  return daily.map((day) => metricValue(day, key));
}

interface UnreadProps {
  now: readonly Known[];
  final: number | null;
  across(index: number): string;
}

/** Hatches the days that nobody knows, and rules off the final ones: upright and twice, like a closed book. */
function Unread({ now, final, across }: UnreadProps) {
  const last = now.length - 1;
  // The rule stands halfway between days: with five final days, 0 to 4, it is at 4.5. With none it
  // would be at -0.5 and isn't drawn; with all of them it moves just past the right edge.
  const closed = final === null ? null : final - 0.5;
  // Swaps known and unknown, so that the helper for runs of known values finds the gaps instead.
  const gaps = knownRuns(now.map((value) => (value === null ? 0 : null)));
  return (
    <div aria-hidden="true">
      {gaps.map((gap) => {
        // A gap reaches to the known days around it, where the lines stop: days 3 and 4 are
        // hatched from 2 to 5. One that begins with the first day that isn't final starts at the
        // rule instead, half a day before.
        const first = gap[0]!.index;
        const from = first === final ? first - 0.5 : Math.max(0, first - 1);
        // A gap that runs to the end has no known day after it, so it stops at the last one.
        const to = Math.min(last, gap.at(-1)!.index + 1);
        return (
          <i key={from} className={styles.unread} style={{ left: across(from), right: across(last - to) }} />
        );
      })}
      {closed !== null && closed > 0 && (
        <i className={styles.closed} style={{ left: closed > last ? 'calc(100% + 8px)' : across(closed) }} />
      )}
    </div>
  );
}

interface LinesProps {
  now: readonly Known[];
  then: readonly Known[];
  scale: PlotScale;
  marked: readonly number[];
}

/**
 * Later shapes cover earlier ones, so the selected period comes after the comparison and lies over
 * it.
 */
function Lines({ now, then, scale, marked }: LinesProps) {
  // Ids hold for the whole page, so each drawing needs its own for its fill to find the right
  // gradient.
  const fade = useId();
  // Counts in units of the view box; the HTML parts use percentages for the same places.
  const x = (index: number) => (WIDTH * index) / (now.length - 1);
  return (
    <svg viewBox={`0 0 ${WIDTH} ${HEIGHT}`} preserveAspectRatio="none" aria-hidden="true">
      <linearGradient id={fade} x1={0} y1={0} x2={0} y2={1}>
        <stop offset="0%" className={styles.near} />
        <stop offset="100%" className={styles.far} />
      </linearGradient>
      {scale.ticks.map(({ y }) => (
        <path key={y} className={styles.grid} data-base={y === BASELINE} d={`M0 ${y}H${WIDTH}`} />
      ))}
      {now.map(
        (value, index) =>
          value === null && (
            <path key={index} className={styles.missing} d={`M${x(index) - 2} 148L${x(index) + 2} 143`} />
          ),
      )}
      <Series runs={knownRuns(then)} x={x} y={scale.y} />
      <Series runs={knownRuns(now)} x={x} y={scale.y} area={fade} />
      {marked.map((index) => (
        <path key={index} className={styles.change} d={`M${x(index)} 2V${BASELINE}`} />
      ))}
    </svg>
  );
}

interface SeriesProps {
  /**
   * A run holds neighbouring days with readings and is never empty. Separate runs leave the gap
   * between them open.
   */
  runs: readonly KnownRun[];
  x(index: number): number;
  y(value: number): number;
  /** The fill of the selected period; the other one has none. */
  area?: string;
}

/** A day between two gaps is a stroke without length, whose round ends stay round in the stretched drawing. */
function Series({ runs, x, y, area }: SeriesProps) {
  // The fill also tells the periods apart: only the selected one is given it.
  const kind = area ? 'now' : 'then';
  return runs.map((run) => {
    const points = run.map(({ index, value }) => `${x(index).toFixed(1)} ${y(value).toFixed(1)}`);
    const line = `M${points.join('L')}`;
    const { index } = run[0]!;
    if (run.length === 1)
      return <path key={index} className={styles.alone} data-kind={kind} d={`${line}h.01`} />;
    // The area follows the line, drops to the baseline and goes back under the run's first day, so
    // it never fills a gap.
    return (
      <g key={index}>
        {area && <path fill={`url(#${area})`} d={`${line}V${BASELINE}H${x(index).toFixed(1)}Z`} />}
        <path className={styles.line} data-kind={kind} d={line} />
      </g>
    );
  });
}

interface LineNameProps {
  /**
   * Null where there is no place for the name, which is then left out.
   */
  place: NamePlace | null;
  across(index: number): string;
  kind: 'now' | 'then';
  children: string;
}

function LineName({ place, across, kind, children }: LineNameProps) {
  return (
    place && (
      <span className={styles.name} data-kind={kind} style={{ left: across(place.day), top: place.top }}>
        {children}
      </span>
    )
  );
}

interface DotProps {
  value: Known;
  /**
   * Its y is used as pixels here and as view box units in the SVG, so dots meet their lines only
   * while one unit is one pixel high.
   */
  scale: PlotScale;
  left: string;
  kind: 'now' | 'then';
}

/**
 * A day without a reading has no dot, but a zero does.
 */
function Dot({ value, scale, left, kind }: DotProps) {
  return (
    value !== null && <i className={styles.dot} data-kind={kind} style={{ left, top: scale.y(value) }} />
  );
}

function DayValue({ day, metric }: { day: HistoryDay; metric: HistoryMetric }) {
  return (
    <span>
      <span>{dayLabel(day.date)}</span> <SingleValue day={day} metric={metric} />
    </span>
  );
}
