import { memo, useId } from 'react';
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import type { ContentHashPin } from '#bridge/records/site-timeline.ts';
import type { TimelineHoliday } from '#shared/daemon-registry/holidays.ts';
import type { TimelineAnnotation } from '#shared/daemon-registry/timeline-annotations.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import { type KnownRun, knownRuns } from '#shared/timeline/known-values.ts';
import type { LagBand, TimelineModel } from '#shared/timeline/timeline-model.ts';
import type { TimelinePoint } from '#shared/timeline/timeline-points.ts';
import { formatInt } from '../format/figures.ts';
import { AlertMarkers } from './alerts-layer.tsx';
import styles from './chart-drawing.module.css';
import {
  ALERTS_Y,
  BASELINE,
  CHART_HEIGHT,
  type ChartScales,
  NOTES_Y,
  PLOT_HEIGHT,
  PLOT_TOP,
} from './chart-scales.ts';
import type { ShownSeries } from './chart-series.ts';
import { namePlace } from './name-place.ts';
import { HolidayShading, holidayTitle, NoteMarkers } from './notes-layer.tsx';
import { ContentPins, FreezeStrips, ReleaseTags, releaseTags } from './release-marks.tsx';
import type { AlertMarker } from './timeline-alerts.ts';
import type { PointInspection } from './use-point-inspection.ts';

export interface ChartContent {
  model: TimelineModel;
  domain: { start: string; end: string };
  series: ShownSeries;
  scales: ChartScales;
  /** Those that can be compared */
  releases: readonly ReleaseCard[];
  /** Every one: a release that isn't live yet freezes its pages too. */
  freezes: readonly ReleaseCard[];
  contentPins: readonly ContentHashPin[];
  notes: readonly TimelineAnnotation[];
  holidays: readonly TimelineHoliday[];
  alertMarkers: readonly AlertMarker[];
}

interface ChartDrawingProps extends ChartContent {
  selectedReleaseId: number | null;
  onSelectRelease(id: number): void;
  inspection: PointInspection;
  onPress(index: number): void;
}

/**
 * The drawing, bottom to top. What a pointer changes is drawn apart from the rest, which stays as it is while the
 * pointer moves.
 */
export function ChartDrawing({ inspection, onPress, ...props }: ChartDrawingProps) {
  const { scales, model, series, selectedReleaseId, onSelectRelease, ...content } = props;
  const { inspected, comparing, hover } = inspection;
  return (
    <svg
      className={styles.drawing}
      data-main={series.mainKey}
      viewBox={`0 0 ${scales.width} ${CHART_HEIGHT}`}
      width={scales.width}
      height={CHART_HEIGHT}
      aria-hidden="true"
      onPointerLeave={() => hover(null)}
    >
      <Ground scales={scales} model={model} {...content} />
      <Lines scales={scales} model={model} series={series} {...content} />
      <LineEnds scales={scales} points={model.points} series={series} inspected={inspected} />
      <HoverBands
        points={model.points}
        holidays={content.holidays}
        scales={scales}
        onHover={hover}
        onPress={onPress}
      />
      <Marks
        scales={scales}
        model={model}
        selectedReleaseId={selectedReleaseId}
        onSelectRelease={onSelectRelease}
        {...content}
      />
      {comparing && (
        <path className={styles.reference} d={`M${scales.xForDate(comparing.end)} ${PLOT_TOP}V${BASELINE}`} />
      )}
      {inspected && <Crosshair point={inspected} scales={scales} series={series} />}
      <DateAxis scales={scales} />
    </svg>
  );
}

type GroundProps = Pick<ChartContent, 'scales' | 'model' | 'domain' | 'holidays' | 'freezes'>;

const Ground = memo(({ scales, model: { lag }, domain, holidays, freezes }: GroundProps) => {
  const hatch = useId();
  const { left, right, axis, yForValue } = scales;
  const lagStart = lag ? lagEdge(scales, lag, domain.start) : null;
  return (
    <>
      <pattern id={hatch} width={6} height={6} patternUnits="userSpaceOnUse" patternTransform="rotate(45)">
        <path className={styles.hatch} d="M0 0V6" />
      </pattern>
      {axis.ticks.map((tick) => (
        <g key={tick} data-zero={tick === 0}>
          <path className={styles.grid} d={`M${left} ${Math.round(yForValue(tick)) + 0.5}H${right}`} />
          <text className={styles.tick} x={left - 8} y={yForValue(tick) + 3} textAnchor="end">
            {formatInt(tick)}
          </text>
        </g>
      ))}
      {lag && lagStart !== null && (
        <g>
          <title>{`No final Search Console data collected after ${formatDay(lag.finalDataDate)}.`}</title>
          <rect
            x={lagStart}
            y={PLOT_TOP}
            width={Math.max(2, right - lagStart)}
            height={PLOT_HEIGHT}
            fill={`url(#${hatch})`}
          />
          {/* Ruled off twice, like a closed book: up to here the figures are final. */}
          <path className={styles.closing} d={closingRule(lagStart)} />
          {right - lagStart >= 101 && (
            <text className={styles.tick} x={right - 5} y={36} textAnchor="end">
              No final data
            </text>
          )}
        </g>
      )}
      <HolidayShading holidays={holidays} scales={scales} />
      <FreezeStrips releases={freezes} scales={scales} domain={domain} />
    </>
  );
});

type LinesProps = Pick<ChartContent, 'scales' | 'model' | 'series' | 'releases' | 'notes' | 'alertMarkers'>;

const Lines = memo(({ scales, model, series, releases, notes, alertMarkers }: LinesProps) => {
  const { points, lag, domainStart } = model;
  const fade = useId();
  const { mainKey, showMain, showSessions } = series;
  const main = showMain ? knownRuns(points.map((point) => point[mainKey])) : [];
  const sessions = showSessions ? knownRuns(points.map((point) => point.ga4Sessions)) : [];
  const place = ({ index, value }: KnownRun[number]) =>
    `${scales.xForDate(points[index]!.end).toFixed(1)} ${scales.yForValue(value).toFixed(1)}`;
  const line = (run: KnownRun) => `M${run.map(place).join('L')}`;
  const xOf = (entry: KnownRun[number]) => scales.xForDate(points[entry.index]!.end).toFixed(1);
  const marks = [
    ...releases.map(({ release_date }) => ({ x: scales.xForDate(release_date), y: null })),
    ...(lag ? [{ x: lagEdge(scales, lag, domainStart), y: null }] : []),
    ...notes.map(({ date }) => ({ x: scales.xForDate(date), y: NOTES_Y })),
    ...alertMarkers.map(({ date }) => ({ x: scales.xForDate(date), y: ALERTS_Y })),
  ];
  const mainName =
    showMain &&
    namePlace(series.mainLabel, points, mainKey, showSessions && 'ga4Sessions', null, scales, marks);
  const sessionsName =
    showSessions &&
    namePlace('GA4 organic sessions', points, 'ga4Sessions', showMain && mainKey, mainName, scales, marks);
  return (
    <>
      <linearGradient id={fade} x1={0} y1={0} x2={0} y2={1}>
        <stop offset="0%" className={styles.fade} stopOpacity={0.32} />
        <stop offset="72%" className={styles.fade} stopOpacity={0.08} />
        <stop offset="100%" className={styles.fade} stopOpacity={0.015} />
      </linearGradient>
      {main
        .filter((run) => run.length > 1)
        .map((run) => (
          <path
            key={run[0]!.index}
            fill={`url(#${fade})`}
            d={`M${xOf(run[0]!)} ${BASELINE}L${run.map(place).join('L')}L${xOf(run.at(-1)!)} ${BASELINE}Z`}
          />
        ))}
      {sessions.map((run) => (
        <Run key={run[0]!.index} run={run} line={line} scales={scales} points={points} kind="sessions" />
      ))}
      {main.map((run) => (
        <Run key={run[0]!.index} run={run} line={line} scales={scales} points={points} kind="main" />
      ))}
      {mainName && (
        <text className={styles.name} data-kind="main" {...mainName}>
          {series.mainLabel}
        </text>
      )}
      {sessionsName && (
        <text className={styles.name} data-kind="sessions" {...sessionsName}>
          GA4 organic sessions
        </text>
      )}
    </>
  );
});

interface RunProps {
  run: KnownRun;
  line(run: KnownRun): string;
  scales: ChartScales;
  points: readonly TimelinePoint[];
  kind: 'main' | 'sessions';
}

/** A single known point is a dot. */
function Run({ run, line, scales, points, kind }: RunProps) {
  if (run.length > 1) return <path className={styles.line} data-kind={kind} d={line(run)} />;
  const { index, value } = run[0]!;
  return (
    <circle
      className={styles.dot}
      data-kind={kind}
      cx={scales.xForDate(points[index]!.end)}
      cy={scales.yForValue(value)}
      r={kind === 'main' ? 2.75 : 2}
    />
  );
}

interface LineEndsProps {
  scales: ChartScales;
  points: readonly TimelinePoint[];
  series: ShownSeries;
  inspected: TimelinePoint | null;
}

/** Where each line has come to. The crosshair has a dot of its own. */
function LineEnds({ scales, points, series: { mainKey, showMain, showSessions }, inspected }: LineEndsProps) {
  const lastOf = (key: 'clicks' | 'impressions' | 'ga4Sessions') => {
    const run = knownRuns(points.map((point) => point[key])).at(-1);
    const last = run && run.length > 1 ? run.at(-1)! : null;
    return last && points[last.index] !== inspected ? last : null;
  };
  const ends = [
    { kind: 'main', end: showMain ? lastOf(mainKey) : null },
    { kind: 'sessions', end: showSessions ? lastOf('ga4Sessions') : null },
  ];
  return ends.map(
    ({ kind, end }) =>
      end && (
        <circle
          key={kind}
          className={styles.end}
          data-kind={kind}
          cx={scales.xForDate(points[end.index]!.end)}
          cy={scales.yForValue(end.value)}
          r={4}
        />
      ),
  );
}

interface HoverBandsProps {
  points: readonly TimelinePoint[];
  holidays: readonly TimelineHoliday[];
  scales: ChartScales;
  onHover(index: number | null): void;
  onPress(index: number): void;
}

/** They lie over the shading of holidays, so they say what is shaded. */
const HoverBands = memo(({ points, holidays, scales, onHover, onPress }: HoverBandsProps) => {
  const xs = points.map(({ end }) => scales.xForDate(end));
  return points.map(({ start, end }, index) => {
    const shaded = holidays.filter(({ date }) => date >= start && date <= end);
    const x = xs[index]!;
    const from = index === 0 ? scales.left : (xs[index - 1]! + x) / 2;
    const until =
      index < xs.length - 1 ? (x + xs[index + 1]!) / 2 : Math.min(scales.right, x + (x - from || 4));
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: the plot around it is the keyboard's stop.
      <rect
        key={end}
        className={styles.band}
        x={from}
        y={PLOT_TOP}
        width={Math.max(1, until - from)}
        height={PLOT_HEIGHT}
        onPointerEnter={() => onHover(index)}
        onPointerLeave={() => onHover(null)}
        onClick={() => onPress(index)}
      >
        {shaded.length > 0 && <title>{shaded.map(holidayTitle).join('\n')}</title>}
      </rect>
    );
  });
});

type MarksProps = Pick<
  ChartContent,
  'scales' | 'model' | 'releases' | 'contentPins' | 'notes' | 'alertMarkers'
> &
  Pick<ChartDrawingProps, 'selectedReleaseId' | 'onSelectRelease'>;

const Marks = memo(
  ({ scales, model, releases, contentPins, notes, alertMarkers, ...selection }: MarksProps) => {
    const closing = closingName(model, scales, releases);
    return (
      <>
        <ReleaseTags
          releases={releases}
          scales={scales}
          selectedId={selection.selectedReleaseId}
          nameEnd={closing ? closing.x - 90 : scales.right}
          onSelect={selection.onSelectRelease}
        />
        {closing && (
          <text className={styles.closingName} x={closing.x} y={14} textAnchor="end">
            {closing.text}
          </text>
        )}
        <ContentPins pins={contentPins} scales={scales} />
        <NoteMarkers notes={notes} scales={scales} y={NOTES_Y} />
        <AlertMarkers markers={alertMarkers} xForDate={scales.xForDate} y={ALERTS_Y} />
      </>
    );
  },
);

interface CrosshairProps {
  point: TimelinePoint;
  scales: ChartScales;
  series: ShownSeries;
}

function Crosshair({ point, scales, series: { mainKey, showMain, showSessions } }: CrosshairProps) {
  const x = scales.xForDate(point.end);
  const main = showMain ? point[mainKey] : null;
  const sessions = showSessions ? point.ga4Sessions : null;
  return (
    <g className={styles.crosshair}>
      <path d={`M${x} ${PLOT_TOP}V${BASELINE}`} />
      {main !== null && <circle data-kind="main" cx={x} cy={scales.yForValue(main)} r={5} />}
      {sessions !== null && <circle data-kind="sessions" cx={x} cy={scales.yForValue(sessions)} r={3} />}
    </g>
  );
}

const DateAxis = memo(({ scales }: { scales: ChartScales }) => {
  const { left, right, dates, xForDate } = scales;
  return dates.map(({ date, label }) => {
    const x = xForDate(date);
    const anchor = x - left < 24 ? 'start' : right - x < 24 ? 'end' : 'middle';
    return (
      <g key={date} data-zero="true">
        <path className={styles.grid} d={`M${Math.round(x) + 0.5} ${BASELINE}V192`} />
        <text className={styles.tick} x={x} y={210} textAnchor={anchor}>
          {label}
        </text>
      </g>
    );
  });
});

/** Half a day past the last final one, so that its figure stands before the rule. */
function lagEdge(
  { left, xForDate }: ChartScales,
  { from, finalDataDate }: LagBand,
  domainStart: string | null,
) {
  return from === domainStart ? left : (xForDate(finalDataDate) + xForDate(from)) / 2;
}

function closingRule(x: number): string {
  const at = Math.round(x) + 0.5;
  return `M${at} ${PLOT_TOP}V${BASELINE}M${at + 3} ${PLOT_TOP}V${BASELINE}`;
}

/** Says up to which day the figures are final, unless a release's tag stands there. */
function closingName(
  { lag, domainStart }: TimelineModel,
  scales: ChartScales,
  releases: readonly ReleaseCard[],
) {
  if (!lag) return null;
  const x = lagEdge(scales, lag, domainStart) + 4;
  const isTaken = releaseTags(releases, scales).some(
    ({ left, width }) => left < x + 6 && left + width > x - 90,
  );
  if (isTaken || x < scales.left + 90) return null;
  return { x, text: `Final to ${formatDay(lag.finalDataDate).replace(/ \d+$/, '')}` };
}
