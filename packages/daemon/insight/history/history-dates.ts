import { latestReportedGa4Date } from '#engine/storage/workspace/ga4-daily.ts';
import { addDays } from '#shared/calendar-day.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { comparisonProblem, endProblem } from '#shared/history/comparable-dates.ts';
import { periodEnding, type TwoPeriods } from '#shared/history/periods.ts';
import type { HistoryLength, SiteHistoryInput } from '#shared/history/site-history.ts';
import { analyticsProperty } from '../../collect/analytics/analytics-property.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { isSearchStale } from '../../sites/is-search-stale.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { lastDayWithPages } from '../search/last-day-with-pages.ts';
import type { SiteToday } from './compare-history.ts';

const DEFAULT_DAYS = 28;

/** The two periods that were asked for. Without dates they are the latest that have figures. */
export function historyDates(
  stores: TaskStores,
  today: SiteToday,
  { days = DEFAULT_DAYS, endDate, compareEndDate }: Omit<SiteHistoryInput, 'siteUid'>,
): TwoPeriods & { days: HistoryLength } {
  const end = endDate ?? latestDay(stores, today);
  const comparison = compareEndDate ?? addDays(end, -days);
  refuse(endProblem(end, days, dayOfSite(today.site, today.now)), 'endDate');
  refuse(comparisonProblem(comparison, end, days), 'compareEndDate');
  return { days, previous: periodEnding(comparison, days), current: periodEnding(end, days) };
}

/**
 * The last day whose searches are known page by page. Where these stopped coming in or there are none, the last with
 * visits, or today.
 */
function latestDay({ gsc, workspace }: TaskStores, { site, property, now }: SiteToday): string {
  const searched = property && lastDayWithPages(gsc, property);
  if (searched && !isSearchStale(property.dataThrough!, now)) return searched;
  const today = dayOfSite(site, now);
  const ga4Property = analyticsProperty(site);
  const visited = ga4Property && latestReportedGa4Date(workspace, site.site_uid, ga4Property, today);
  return (
    [searched, visited]
      .filter((day) => day !== null)
      .sort()
      .at(-1) ?? today
  );
}

function refuse(problem: string | null, field: string): void {
  if (problem) throw new AppError('invalid_input', problem, { field });
}
