import { type HistoryMetric, isSearchMetric } from '#shared/history/history-metrics.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';

/** How many days of the period can no longer change; null where nothing has come in yet. */
export function finalDays(report: SiteHistory, metric: HistoryMetric): number | null {
  const through = isSearchMetric(metric) ? report.searchThrough : report.organicThrough;
  return through === null ? null : report.current.daily.filter(({ date }) => date <= through).length;
}
