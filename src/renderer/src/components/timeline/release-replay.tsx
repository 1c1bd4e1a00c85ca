/*
 * Steps through the days of a chart window, by hand or by playing. The current day lives in
 * usePlayback; the buttons, the select and the slider change it through moveTo and press, and
 * figures, strips, cursor and spoken text are derived from it on each render. Days are offsets
 * from the start of the window, with 0 for the first, and the same offsets index the values of
 * every row. The release in focus follows from the day and is reported to the parent.
 */
import {
  ChevronLeft,
  ChevronRight,
  GitCommitHorizontal,
  GitCompareArrows,
  Pause,
  Play,
  RotateCcw,
} from 'lucide-react';
import { useEffect, useEffectEvent, useId, useMemo } from 'react';
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import { addDays } from '#shared/calendar-day.ts';
import { scopeLabel } from '#shared/history/history-metrics.ts';
import { dayNumber, formatDay } from '#shared/timeline/day-numbers.ts';
import { NO_FINAL_SEARCH_DAY, type TimelineModel } from '#shared/timeline/timeline-model.ts';
import { plural } from '../format/figures.ts';
import { Button, IconButton } from '../pieces/button.tsx';
import { NullValue } from '../pieces/null-value.tsx';
import { SelectField } from '../pieces/select-field.tsx';
import styles from './release-replay.module.css';
import { change, type ReplayRow, rows } from './replay-rows.ts';
import { usePlayback } from './use-playback.ts';

interface ReleaseReplayProps {
  /** The model of a window of at least two days */
  model: TimelineModel;
  metricLabel: string;
  /**
   * Undefined is shown as an unknown country filter rather than as no filter.
   */
  filterScope: string | undefined;
  releases: readonly ReleaseCard[];
  /** Whether the chart can be seen */
  active: boolean;
  /**
   * Called without a press: once on mount if a release is in focus, and again whenever another one
   * comes into focus. onCompare waits for its button.
   */
  onReleaseChange(id: number): void;
  onCompare(id: number): void;
}

/**
 * Releases that share a date form one stop, with day as its offset from the start of the window.
 */
interface ReleaseDay {
  date: string;
  day: number;
  releases: ReleaseCard[];
}

/** Steps through the chart's days, each beside the same weekday a week earlier and beside the nearest release. */
export function ReleaseReplay(props: ReleaseReplayProps) {
  const { model, metricLabel, filterScope, releases, active, onReleaseChange, onCompare } = props;
  // The bounds can be null in the model's type; a window of at least two days is what makes the
  // assertions hold.
  const first = model.domainStart!;
  // The offset of the last day, not the number of days: a window of 28 days gives 27. That is why
  // rows gets one more.
  const lastDay = dayNumber(model.domainEnd!) - dayNumber(first);
  // The current day isn't among the dependencies, so playing doesn't rebuild the lines at every
  // step.
  const lines = useMemo(() => rows(model, lastDay + 1, metricLabel), [model, lastDay, metricLabel]);
  const releaseDays = useMemo(() => daysOfReleases(releases, first, lastDay), [releases, first, lastDay]);
  // The stops are sorted by day, so the last one is the latest release in the window; without any,
  // 0 is passed.
  const { day, isPlaying, moveTo, press } = usePlayback(lastDay, releaseDays.at(-1)?.day ?? 0, active);
  const guideId = useId();

  const date = addDays(first, day);
  // Negative when the lag began before the window, in which case every day shown is in it.
  const lagDay = model.lag ? dayNumber(model.lag.from) - dayNumber(first) : null;
  const isInLag = lagDay !== null && day >= lagDay;
  // The latest release on or before the day, or the first one while none has come yet. With
  // releases on days 5 and 20, day 3 reads as 2 days before the first of them, and day 19 still
  // belongs to day 5 although day 20 is nearer.
  const focus = releaseDays.findLast((each) => each.day <= day) ?? releaseDays[0];
  const timing = focus ? timingText(day - focus.day) : '';
  // The first seven days have no day a week earlier inside the window to be measured against.
  const hasChanges = day >= 7 && lines.some((row) => change(row, day));
  const changesSince = `Changes since ${formatDay(addDays(date, -7))}`;
  // Used both as the live text and as the slider's value, so the two say the same. Empty parts are
  // dropped before joining, or they would leave stray full stops.
  const description = [
    formatDay(date),
    ...lines.map((row) => rowInWords(row, day)),
    hasChanges ? changesSince : '',
    isInLag ? NO_FINAL_SEARCH_DAY : '',
    timing,
    ...(focus?.releases.map(({ label }) => label) ?? []),
  ]
    .filter(Boolean)
    .join('. ');

  // Where several releases share the day, only the first is reported upwards, though all of them
  // get a button.
  const focusId = focus?.releases[0]?.id;
  // An effect event calls the latest callback without being a dependency, so a parent that passes
  // a new function on each render doesn't set off another report.
  const tellRelease = useEffectEvent(onReleaseChange);
  // Depends on the release alone: moving between days that share the same one tells the parent
  // nothing.
  useEffect(() => {
    if (focusId !== undefined) tellRelease(focusId);
  }, [focusId]);

  // Divides by the last offset so that the final day lands on 100%: day 9 of 27 is at 33.3%. With
  // a single day this would divide by zero.
  const across = (each: number) => `${(100 * each) / lastDay}%`;
  // The live text is off during play, so that screen readers aren't flooded with a new day at
  // every step. The select keeps an empty value, so it always shows its prompt and the same
  // release can be chosen twice in a row.
  return (
    <section aria-label="Release replay" className={styles.replay}>
      <div className={styles.toolbar}>
        <IconButton
          icon={ChevronLeft}
          label="Previous day"
          data-offline-ok=""
          disabled={day === 0}
          onClick={() => moveTo(day - 1)}
        />
        <IconButton {...playButton(isPlaying, day === lastDay)} data-offline-ok="" onClick={press} />
        <IconButton
          icon={ChevronRight}
          label="Next day"
          data-offline-ok=""
          disabled={day === lastDay}
          onClick={() => moveTo(day + 1)}
        />
        <time dateTime={date} className="head num">
          {formatDay(date)}
        </time>
        {releaseDays.length > 0 && (
          <SelectField
            layout="bare"
            label="Jump to release"
            data-offline-ok=""
            options={[
              { value: '', label: 'Jump to release', disabled: true },
              ...releaseDays.map((each) => ({
                value: each.date,
                label: `${formatDay(each.date)} · ${each.releases.map(({ label }) => label).join(', ')}`,
              })),
            ]}
            value=""
            onChange={(chosen) => moveTo(dayNumber(chosen) - dayNumber(first))}
          />
        )}
        <p className="unseen" aria-live={isPlaying ? 'off' : 'polite'}>
          {description}
        </p>
      </div>

      <div
        role="group"
        aria-label="Daily figures, with a separate scale for each line"
        className={styles.body}
      >
        <dl>
          {lines.map((row) => (
            <ReplayFigure key={row.metric} row={row} day={day} date={date} isInLag={isInLag} />
          ))}
        </dl>
        <div className={styles.plot}>
          <div aria-hidden="true">
            {lines.map((row) => (
              <Strip key={row.metric} row={row} day={day} lastDay={lastDay} first={first} lagDay={lagDay} />
            ))}
            <div className={styles.track}>
              <i style={{ width: across(day) }} />
              {releaseDays.map((each) => (
                <b key={each.date} style={{ left: across(each.day) }} />
              ))}
            </div>
            <div className={styles.cursor} style={{ left: across(day) }} />
          </div>
          <input
            type="range"
            aria-label="Replay date"
            aria-valuetext={description}
            aria-describedby={guideId}
            data-offline-ok=""
            min={0}
            max={lastDay}
            step={1}
            value={day}
            onChange={(event) => moveTo(event.target.valueAsNumber)}
          />
          <p className={styles.ends}>
            <time dateTime={first}>{formatDay(first)}</time>
            <time dateTime={model.domainEnd!}>{formatDay(model.domainEnd!)}</time>
          </p>
        </div>
      </div>

      {focus && (
        <p className={styles.releases}>
          <GitCommitHorizontal />
          {timing}
          {focus.releases.map(({ id, label }) => (
            <Button
              key={id}
              size="small"
              icon={GitCompareArrows}
              aria-label={`Compare before and after ${label}`}
              tip={`Compare ${label} · ${formatDay(focus.date)}`}
              data-offline-ok=""
              onClick={() => onCompare(id)}
            >
              <bdi>{label}</bdi>
            </Button>
          ))}
        </p>
      )}
      <p id={guideId} className="small muted">
        Drag or use the arrow keys.{' '}
        {hasChanges ? `${changesSince}.` : 'Changes need data for this day and a week earlier.'}
        {model.lag && ' Hatching marks days with no final search data collected.'}
        <br />
        Search Console · {filterScope ? scopeLabel(filterScope) : 'Country filter unknown'}
        {model.hasGa4 && ' / GA4 · All organic sources'}
      </p>
    </section>
  );
}

interface ReplayFigureProps {
  row: ReplayRow;
  day: number;
  date: string;
  isInLag: boolean;
}

function ReplayFigure({ row, day, date, isInLag }: ReplayFigureProps) {
  const { metric, label, values, format } = row;
  // A day beyond the end of the values counts as missing, just like a null.
  const value = values[day] ?? null;
  const inWeek = change(row, day);
  // The lag concerns search data only, so a gap in GA4 sessions gets the plain reason even on
  // those days.
  const reason =
    isInLag && metric !== 'ga4Sessions' ? NO_FINAL_SEARCH_DAY : `No ${label.toLowerCase()} for this day`;
  return (
    <div>
      <dt>
        {label}
        {metric === 'position' && ' · lower is better'}
      </dt>
      <dd className="num">
        {value === null ? <NullValue reason={reason} /> : format(value)}
        {inWeek && (
          <span data-tone={inWeek.tone} data-tip={`Change since ${formatDay(addDays(date, -7))}`}>
            {inWeek.text}
          </span>
        )}
      </dd>
    </div>
  );
}

interface StripProps {
  row: ReplayRow;
  day: number;
  lastDay: number;
  first: string;
  /**
   * Null without a lag; it may lie before the window, so it is raised to 0 where it is drawn.
   */
  lagDay: number | null;
}

function Strip({ row, day, lastDay, first, lagDay }: StripProps) {
  const { metric, label, values, y, path, dots, format } = row;
  // Expects a day that has a value, so it is called only for the dots and for a current day whose
  // height is a number.
  const title = (each: number) => `${formatDay(addDays(first, each))} · ${label} ${format(values[each]!)}`;
  // The svg is one unit wide for each day and stretched to the full width, so these percentages
  // meet its path. The dots are HTML elements on top because the stretching would distort them
  // inside it.
  const place = (each: number) => ({ left: `${(100 * each) / lastDay}%`, top: `${y[each]}%` });
  // The hatching starts half a day early, to take in the whole of its first day: a lag from day 25
  // of 27 begins at 24.5, or 90.7%.
  const isHatched = lagDay !== null && metric !== 'ga4Sessions';
  return (
    <div className={styles.strip} data-metric={metric}>
      {isHatched && (
        <div className={styles.lag} style={{ left: `${(100 * Math.max(0, lagDay - 0.5)) / lastDay}%` }} />
      )}
      <svg viewBox={`0 0 ${lastDay} 100`} preserveAspectRatio="none" aria-hidden="true">
        <path d={path} />
      </svg>
      {dots.map((each) => (
        <i key={each} style={place(each)} title={title(each)} />
      ))}
      {typeof y[day] === 'number' && <b style={place(day)} title={title(day)} />}
    </div>
  );
}

function playButton(isPlaying: boolean, isAtEnd: boolean) {
  // Comes before the test for the end, so a replay that is still playing on its last day offers a
  // pause, not a restart.
  if (isPlaying) return { icon: Pause, label: 'Pause replay', tip: 'Pause' };
  return isAtEnd
    ? { icon: RotateCcw, label: 'Restart replay', tip: 'Play from the start' }
    : { icon: Play, label: 'Play replay', tip: 'Play one day at a time' };
}

function daysOfReleases(releases: readonly ReleaseCard[], first: string, lastDay: number): ReleaseDay[] {
  // Groups come out in the order of the list, so they are sorted by day afterwards; both the
  // search for the release in focus and the pick of the latest one rely on that. Releases outside
  // the window are left out.
  return [...Map.groupBy(releases, ({ release_date }) => release_date)]
    .map(([date, ofDay]) => ({ date, day: dayNumber(date) - dayNumber(first), releases: ofDay }))
    .filter(({ day }) => day >= 0 && day <= lastDay)
    .sort((a, b) => a.day - b.day);
}

function timingText(offset: number): string {
  if (offset === 0) return 'Release day';
  // The sign only picks the word: -2 gives "2 days before release", 2 gives "2 days after
  // release".
  return `${plural(Math.abs(offset), 'day')} ${offset > 0 ? 'after' : 'before'} release`;
}

/**
 * A missing value is spoken as "unknown", where the visible figure gives a reason, and the change
 * is added only if there is one.
 */
function rowInWords(row: ReplayRow, day: number): string {
  const value = row.values[day] ?? null;
  const inWeek = change(row, day);
  return `${row.label} ${value === null ? 'unknown' : row.format(value)}${inWeek ? `, change ${inWeek.text}` : ''}`;
}
