import { useMemo } from 'react';
import { dayLabel, scopeLabel, windowLabel } from '#shared/history/history-metrics.ts';
import type { HistoryPeriod, SiteHistory } from '#shared/history/site-history.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { LinkButton } from '../../../../components/pieces/button.tsx';
import { DayPanel, WithDay } from '../day/day-panel.tsx';
import { DaySlider } from '../day/day-slider.tsx';
import { quarterDays } from '../day/quarter-days.ts';
import { useDayCursor } from '../day/use-day-cursor.ts';
import { DayNotes } from './day-notes.tsx';
import styles from './history-health.module.css';
import {
  barHeight,
  firstShownDay,
  type Lane,
  lanes,
  observations,
  reading,
  timelineMark,
} from './observations.ts';

interface HistoryHealthProps {
  report: SiteHistory;
  onInspect(date: string): void;
}

/** On which days something was recorded, what was a measured zero, and where nothing is known. */
export function HistoryHealth({ report, onInspect }: HistoryHealthProps) {
  if (report.days === 1) return <TwoDays report={report} />;
  return <HealthMatrix report={report} onInspect={onInspect} />;
}

function HealthMatrix({ report, onInspect }: HistoryHealthProps) {
  const { days, previous, current } = report;
  const observed = useMemo(() => observations(current), [current]);
  const cursor = useDayCursor(firstShownDay(observed));
  const active = observed[cursor.day]!;
  const inspect = () => onInspect(active.day.date);
  return (
    <div className={styles.health}>
      <WithDay>
        <figure aria-label="Daily search, website checks, AI answers and changes">
          <figcaption>
            <h3 className="strong">Health timeline</h3>
            <span className="small muted">{windowLabel(current)}</span>
          </figcaption>
          {current.signals.truncated && (
            <p className="muted">
              Some observations were cut off. Select a shorter period to see missing checks.
            </p>
          )}
          <DateAxis current={current} />
          <div className={styles.matrix} style={{ ['--days' as string]: days }}>
            {lanes.map(({ key, label }) => (
              <LaneRow
                key={key}
                lane={key}
                label={label}
                values={observed.map(({ values }) => values[key])}
              />
            ))}
            <div className={styles.days}>
              <i style={{ left: `${(100 * cursor.day) / days}%`, width: `${100 / days}%` }} />
              <DaySlider
                label="Site health timeline"
                valueText={reading(active)}
                days={days}
                cursor={cursor}
                shape="columns"
                onInspect={inspect}
              />
            </div>
          </div>
          <p className={styles.key}>
            <span>
              <i data-mark="reading" />
              Recorded
            </span>
            <span>
              <i data-mark="zero" />
              Measured zero
            </span>
            <span>
              <i data-mark="gap" />
              No reading
            </span>
            <span>
              <i data-mark="change" />
              Release or edit
            </span>
          </p>
          <SourceNote report={report} />
          <p className={styles.note}>Select a day or use ← → to move. Press Enter to compare dates.</p>
        </figure>
        <DayPanel label="Health on the selected date" date={active.day.date} days={days} cursor={cursor}>
          <DayNotes key={active.day.date} observation={active} />
          <LinkButton arrow onClick={inspect}>
            Compare with {formatCalendarDate(previous.daily[cursor.day]!.date)}
          </LinkButton>
        </DayPanel>
      </WithDay>
    </div>
  );
}

/** A week has every second day named in its middle, as its columns are wide. */
function DateAxis({ current: { daily } }: { current: HistoryPeriod }) {
  const isWeek = daily.length === 7;
  const named = isWeek ? [0, 2, 4, 6] : quarterDays(daily.length);
  return (
    <div className={styles.axis} aria-hidden="true">
      <div>
        {named.map((index, at) => {
          const end = isWeek ? undefined : at === 0 ? 'first' : at === named.length - 1 ? 'last' : undefined;
          const left = end === 'first' ? 0 : end === 'last' ? 100 : (100 * (index + 0.5)) / daily.length;
          return (
            <span key={index} data-end={end} style={{ left: `${left}%` }}>
              {dayLabel(daily[index]!.date)}
            </span>
          );
        })}
      </div>
      <span>Days</span>
    </div>
  );
}

interface LaneRowProps {
  lane: Lane;
  label: string;
  values: readonly (number | null)[];
}

/** The lane is hatched and a reading covers it, so that days without one join into a quiet band. */
function LaneRow({ lane, label, values }: LaneRowProps) {
  const peak = Math.max(1, ...values.map((value) => value ?? 0));
  const known = values.filter((value) => value !== null).length;
  const days = values.length;
  return (
    <>
      <span>{label}</span>
      <div className={styles.lane} data-lane={lane} aria-hidden="true">
        {values.map((value, index) => {
          const mark = timelineMark(lane, value);
          const style = mark === 'bar' ? { height: `${barHeight(value!, peak)}%` } : undefined;
          return (
            <span key={index} data-known={value !== null}>
              {value !== null && <i data-mark={mark} style={style} />}
            </span>
          );
        })}
      </div>
      <span role="img" aria-label={`${label} shown on ${known}/${days} days`} data-whole={known === days}>
        {known}/{days}
      </span>
    </>
  );
}

function TwoDays({ report }: { report: SiteHistory }) {
  const periods = [
    { tag: 'Selected', period: report.current },
    { tag: 'Comparison', period: report.previous },
  ];
  return (
    <div className={`${styles.health} ${styles.dates}`}>
      <h3 className="strong">Health by date</h3>
      <div>
        {periods.map(({ tag, period }) => (
          <section key={tag}>
            <h4 className="head">
              {formatCalendarDate(period.startDate)} <span className="small muted">{tag}</span>
            </h4>
            {period.signals.truncated && <p className="muted">Some saved observations were omitted.</p>}
            <DayNotes observation={observations(period)[0]!} />
          </section>
        ))}
      </div>
      <SourceNote report={report} />
    </div>
  );
}

function SourceNote({ report: { filterScope, timeZone } }: { report: SiteHistory }) {
  return (
    <p className={styles.note}>
      Search · {scopeLabel(filterScope)} · Pacific time. Site checks use UTC. Other events use {timeZone}.
    </p>
  );
}
