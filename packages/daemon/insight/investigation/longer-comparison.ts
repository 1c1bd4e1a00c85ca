import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getClickedSearches } from '#engine/storage/warehouse/movements.ts';
import { getPropertyDays } from '#engine/storage/warehouse/property-days.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { brandTest } from '#gsc-segments/query-classifier.ts';
import { periodEnding } from '#shared/history/periods.ts';
import type { SearchMetrics } from '#shared/search/search-changes.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { ownNameFinder, ownTermsOf } from '../opportunities/own-name.ts';
import type { ComparedProperty } from '../search/latest-searches.ts';
import { searchMovement } from '../search/query-rankings.ts';
import { periodCoverage } from '../search/row-coverage.ts';
import type { SearchedClicks } from './demand-or-choice.ts';

/** What is usual is told by so many days before, as chance moves them less. */
const USUAL_DAYS = 84;
/** Far more than bring most of the clicks. */
const MOST_SEARCHES = 200;

/**
 * A site's clicks now against the usual ones before: all of them, and those of the searches other than for its own name,
 * which is mostly chosen whatever stands beside it.
 */
export function longerComparison(
  { gsc, workspace }: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
  { whole, periods }: Pick<ComparedProperty, 'periods'> & { whole: NonNullable<ComparedProperty['whole']> },
): Record<'all' | 'others', SearchedClicks> {
  const { siteUid, sourceId, filterScope } = property;
  const { previous, current, days } = periods;
  const times = [Math.floor(USUAL_DAYS / days), 1].find((times) => {
    const rows = { grain: 'query', filterScope } as const;
    const known = periodCoverage(gsc, sourceId, rows, periodEnding(current.endDate, (times + 1) * days));
    return times > 0 && known.finalDays === (times + 1) * days && known.truncatedDays === 0;
  });
  if (times === undefined) {
    const all = { ...whole, searches: [], times: 1 };
    return { all, others: all };
  }
  const { startDate, endDate } = periodEnding(previous.endDate, times * days);
  const windows = { startDate, currentStartDate: current.startDate, endDate: current.endDate };
  const key = `clicked searches ${JSON.stringify([siteUid, sourceId, filterScope, windows])}`;
  const searches = keptUntilChanged(gsc, key, () =>
    getClickedSearches(gsc, property, windows, MOST_SEARCHES).map(searchMovement),
  ).map((search) => ({ ...search, previous: meanOf(search.previous, times) }));
  const queries = searches.map(({ key }) => key);
  // Until the owner says which searches are for the brand, they are told by its name.
  const { brand_exclude_regex: brandPattern, brand_exclude_flags: brandFlags } = site;
  const areOwn = brandPattern
    ? brandTest({ brandPattern, brandFlags })(queries)
    : queries.map(ownNameFinder(site, ownTermsOf(workspace, site)));
  const others = searches.filter((_search, at) => !areOwn[at]);
  const before = meanOf(searchTotals(getPropertyDays(gsc, property, startDate, endDate)), times);
  return {
    all: { previous: before, current: whole.current, searches, times },
    others: {
      previous: searchTotals(others.map((search) => search.previous)),
      current: searchTotals(others.map((search) => search.current)),
      searches: others,
      times,
    },
  };
}

function meanOf({ clicks, impressions, position }: SearchMetrics, times: number): SearchMetrics {
  return { clicks: clicks / times, impressions: impressions / times, position };
}
