/*
 * Sets out the day under the cursor as a table of all metrics, with the comparison day in the
 * first column and the selected day in the second. The cursor comes from the owner, so the table
 * follows wherever it is moved. Events and AI answers are looked up by the selected day's date,
 * not by its place, and are told for that day alone.
 */
import { dayLabel, type HistoryMetric, historyMetrics } from '#shared/history/history-metrics.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import { sum } from '#shared/sum.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { plural } from '../../../../components/format/figures.ts';
import { LinkButton } from '../../../../components/pieces/button.tsx';
import { DayPanel } from '../day/day-panel.tsx';
import type { DayCursor } from '../day/use-day-cursor.ts';
import { isChange } from '../signals/event-names.ts';
import styles from './day-inspector.module.css';
import { SingleValue } from './single-value.tsx';

interface DayInspectorProps {
  report: SiteHistory;
  /**
   * Marks its own row as the plotted one; the other metrics are listed all the same.
   */
  metric: HistoryMetric;
  cursor: DayCursor;
  onInspect(date: string): void;
}

/** Every reading of a day beside those of its counterpart. */
export function DayInspector({ report, metric, cursor, onInspect }: DayInspectorProps) {
  const { days, previous, current } = report;
  // Both days are taken by the same index, so each period needs an entry for every day, even one
  // without readings.
  const day = current.daily[cursor.day]!;
  const counterpart = previous.daily[cursor.day]!;
  // Days such as 2026-01-03 and 2025-12-06 get ’26 and ’25 after their labels; within one year
  // these are left out.
  const isSameYear = day.date.slice(0, 4) === counterpart.date.slice(0, 4);
  // The first event in the report's order is named and the rest are counted: three events give one
  // label and “+2 more”.
  const [event, ...others] = current.signals.events.filter(({ date }) => date === day.date);
  // A day can have several entries, so their samples are added up. A sum of zero leaves the line
  // out.
  const answers = sum(
    current.signals.dailyAi.filter(({ date }) => date === day.date).map(({ samples }) => samples),
  );
  return (
    <DayPanel label="Day details" date={day.date} days={days} cursor={cursor}>
      <table aria-label="Readings for the selected day and its comparison" className={styles.readings}>
        <thead>
          <tr>
            <th scope="col">Metric</th>
            {[counterpart, day].map(({ date }) => (
              <th
                key={date}
                scope="col"
                aria-label={formatCalendarDate(date)}
                data-tip={formatCalendarDate(date)}
              >
                {dayLabel(date)}
                {!isSameYear && ` ’${date.slice(2, 4)}`}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {historyMetrics.map((each) => (
            <tr key={each.key} data-plotted={each.key === metric.key}>
              <th scope="row">{each.label}</th>
              <td>
                <SingleValue day={counterpart} metric={each} />
              </td>
              <td>
                <SingleValue day={day} metric={each} />
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      {event && (
        <p className={styles.event}>
          {isChange(event) && <span aria-hidden="true">◆ </span>}
          {event.label}
          {others.length > 0 && ` · +${others.length} more`}
        </p>
      )}
      {answers > 0 && <p className={styles.event}>{plural(answers, 'AI answer')} sampled</p>}
      {days > 1 && (
        <LinkButton arrow onClick={() => onInspect(day.date)}>
          Inspect this day
        </LinkButton>
      )}
    </DayPanel>
  );
}
