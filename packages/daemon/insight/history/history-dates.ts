import { latestReportedGa4Date } from '#engine/storage/workspace/ga4-daily.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { periodEnding, type TwoPeriods } from '#shared/history/periods.ts';
import type { HistoryLength, SiteHistoryInput } from '#shared/history/site-history.ts';
import { plainDate } from '#shared/plain-date.ts';
import { analyticsProperty } from '../../collect/analytics/analytics-property.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { isSearchStale } from '../search/is-search-stale.ts';
import type { SiteToday } from './compare-history.ts';

const DEFAULT_DAYS = 28;
const FIRST_DAY = '0001-01-01';

/** The two periods that were asked for. Without dates they are the latest that have figures. */
export function historyDates(
  workspace: WorkspaceStore,
  today: SiteToday,
  { days = DEFAULT_DAYS, endDate, compareEndDate }: Omit<SiteHistoryInput, 'siteUid'>,
): TwoPeriods & { days: HistoryLength } {
  const end = endDate ?? latestDay(workspace, today);
  if (end > dayOfSite(today.site, today.now)) throw refused('Choose today or an earlier date.', 'endDate');
  if (end < addDays(FIRST_DAY, 2 * days - 1)) {
    throw refused('Choose a later date to include both periods.', 'endDate');
  }
  const latestComparison = addDays(end, -days);
  const comparison = compareEndDate ?? latestComparison;
  if (comparison > latestComparison || comparison < addDays(FIRST_DAY, days - 1)) {
    throw refused(
      `End the comparison by ${plainDate(latestComparison)} so the periods do not overlap.`,
      'compareEndDate',
    );
  }
  return { days, previous: periodEnding(comparison, days), current: periodEnding(end, days) };
}

/** The last day with searches. Where these stopped coming in or there are none, the last with visits, or today. */
function latestDay(workspace: WorkspaceStore, { site, property, now }: SiteToday): string {
  const searched = property?.dataThrough ?? null;
  if (searched !== null && !isSearchStale(searched, now)) return searched;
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

function refused(message: string, field: string): AppError {
  return new AppError('invalid_input', message, { field });
}
