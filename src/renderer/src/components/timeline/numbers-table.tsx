/*
 * Lists the chart's points as table rows, one for each point, with clicks, impressions and, where
 * the model has GA4, sessions. The table is rendered whether open or closed; isOpen only decides
 * if its wrapper is a visible region or hidden from sight. Empty values get a reason, built from
 * the point, its known days, the source and the model's lag.
 */
import type { TimelineModel } from '#shared/timeline/timeline-model.ts';
import type { TimelinePoint } from '#shared/timeline/timeline-points.ts';
import { formatCalendarDate } from '../format/dates.ts';
import { formatInt } from '../format/figures.ts';
import { NullValue } from '../pieces/null-value.tsx';
import tableStyles from '../pieces/table.module.css';
import styles from './numbers-table.module.css';
import { unknownReason } from './unknown-reason.ts';

interface NumbersTableProps {
  id: string;
  model: TimelineModel;
  /**
   * Names the clicks column and the table as a whole; the other columns have fixed headings.
   */
  metricLabel: string;
  /** Closed, it is still there for screen readers. */
  isOpen: boolean;
}

/** Every figure of the chart, as a table. */
export function NumbersTable({ id, model, metricLabel, isOpen }: NumbersTableProps) {
  // The grain sets the caption and the first heading, but each row goes by its own span: a point
  // of 7 days shows its start and end, any other only its end.
  const { points, grain, hasGa4, lag } = model;
  // Only null counts as missing, so a 0 is printed as a number. The known days must belong to the
  // same series as the value, or the reason given would be about another column.
  const cell = (
    point: TimelinePoint,
    value: number | null,
    known: number,
    source: 'Search Console' | 'GA4',
  ) => (value === null ? <NullValue reason={unknownReason(point, known, source, lag)} /> : formatInt(value));
  // Open, the region takes focus, so the keyboard can scroll it. Closed, it has no tabIndex, which
  // would otherwise put a focus stop on something nobody can see.
  const region = isOpen
    ? { role: 'region', 'aria-label': `${metricLabel} table`, tabIndex: 0, className: styles.numbers }
    : { className: 'unseen' };
  return (
    <div id={id} {...region}>
      <table className={isOpen ? tableStyles.table : undefined} data-density="tight">
        <caption className="unseen">
          {metricLabel} {grain === 'weekly' ? 'per week (7-day totals)' : 'per day'}
        </caption>
        <thead>
          <tr>
            <th scope="col">{grain === 'weekly' ? 'Week' : 'Date'}</th>
            <th scope="col" className={tableStyles.figure}>
              {metricLabel}
            </th>
            <th scope="col" className={tableStyles.figure}>
              Impressions
            </th>
            {hasGa4 && (
              <th scope="col" className={tableStyles.figure}>
                GA4 organic sessions
              </th>
            )}
          </tr>
        </thead>
        <tbody>
          {points.map((point) => (
            <tr key={point.end}>
              <th scope="row">
                {point.span === 7 && `${formatCalendarDate(point.start)} to `}
                {formatCalendarDate(point.end)}
              </th>
              <td className={tableStyles.figure}>
                {cell(point, point.clicks, point.clicksKnownDays, 'Search Console')}
              </td>
              <td className={tableStyles.figure}>
                {cell(point, point.impressions, point.impressionsKnownDays, 'Search Console')}
              </td>
              {hasGa4 && (
                <td className={tableStyles.figure}>
                  {cell(point, point.ga4Sessions, point.ga4KnownDays, 'GA4')}
                </td>
              )}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
