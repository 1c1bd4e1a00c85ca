import { getCoverage } from '#engine/storage/warehouse/coverage.ts';
import { getFirstShownDay } from '#engine/storage/warehouse/property-days.ts';
import { latestReportedGa4Date } from '#engine/storage/workspace/ga4-daily.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import type { HistoryComparison, HistoryLength } from '#shared/history/site-history.ts';
import { analyticsProperty } from '../../collect/analytics/analytics-property.ts';
import { dayOfSite, timeZoneOf } from '../../sites/day-of-site.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import { searchScope } from '../../sites/search-scope.ts';
import { whoseSearches, whoseVisits } from '../../sites/whose-figures.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { historyPeriod } from './history-period.ts';

/** A site as it is now: where its searches are counted, and what day it is there. */
export interface SiteToday {
  site: SiteRow;
  property: SearchProperty | null;
  now: Date;
}

/** Everything that is known of a site in two periods of one length. */
export function compareHistory(
  stores: TaskStores,
  { site, property, now }: SiteToday,
  { days, previous, current }: TwoPeriods & { days: HistoryLength },
): HistoryComparison {
  const { gsc, workspace } = stores;
  const ga4Property = analyticsProperty(site);
  const today = dayOfSite(site, now);
  return {
    siteUid: site.site_uid,
    days,
    today,
    timeZone: timeZoneOf(site),
    property: site.gsc_property?.trim() || null,
    filterScope: property?.filterScope ?? searchScope(site),
    ga4Property,
    ...whoseSearches(stores, site, property, previous),
    ...whoseSearches(stores, site, property, current),
    ...whoseVisits(workspace, site),
    searchFrom:
      property &&
      (getFirstShownDay(gsc, property) ??
        getCoverage(gsc, property.sourceId, property.filterScope).coveredFrom),
    searchThrough: property?.dataThrough ?? null,
    organicThrough: ga4Property && latestReportedGa4Date(workspace, site.site_uid, ga4Property, today),
    previous: historyPeriod(stores, site, property, previous),
    current: historyPeriod(stores, site, property, current),
  };
}
