/*
 * Gives one day's reading of a metric as formatted text, or a placeholder whose reason names the
 * metric and the date; a reading of 0 counts as a value.
 */
import { type HistoryMetric, metricValue, numberFor } from '#shared/history/history-metrics.ts';
import type { HistoryDay } from '#shared/history/site-history.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';

export function SingleValue({ day, metric: { key, label } }: { day: HistoryDay; metric: HistoryMetric }) {
  const value = metricValue(day, key);
  if (value !== null) return numberFor(key, value);
  return <NullValue reason={`No ${label.toLowerCase()} reading on ${formatCalendarDate(day.date)}`} />;
}
