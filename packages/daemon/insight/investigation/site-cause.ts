import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getClickedSearches } from '#engine/storage/warehouse/movements.ts';
import { getPropertyDays } from '#engine/storage/warehouse/property-days.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { brandTest } from '#gsc-segments/query-classifier.ts';
import { periodEnding } from '#shared/history/periods.ts';
import type { SearchMetrics, SearchMovement } from '#shared/search/search-changes.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { ownNameFinder, ownTermsOf } from '../opportunities/own-name.ts';
import type { ComparedProperty } from '../search/latest-searches.ts';
import { searchMovement } from '../search/query-rankings.ts';
import { periodCoverage } from '../search/row-coverage.ts';
import { searchSeason } from '../search/search-season.ts';
import { demandOrChoice, type SearchedClicks } from './demand-or-choice.ts';
import { type Cause, type Compared, isHardlyShown, lossCause } from './loss-cause.ts';

/** What is usual is told by so many days before, as chance moves them less. */
const USUAL_DAYS = 84;
/** Far more than bring most of the clicks. */
const MOST_SEARCHES = 200;

type Stores = Pick<TaskStores, 'gsc' | 'workspace'>;

/** What cost a site its clicks, by the search that lost most and by what is usual. Null where it lost none, or nobody knows. */
export function siteCause(
  stores: Stores,
  site: SiteRow,
  { property, periods, whole, stale }: ComparedProperty,
  worst: SearchMovement | undefined,
): Cause | null {
  if (whole === null || stale) return null;
  const season = searchSeason(stores.gsc, property, periods);
  return lossCause({
    ...whole,
    worst,
    season,
    isOut: isHardlyShown(whole, season),
    demandOrChoice() {
      const { all, others } = longerComparison(stores, site, { property, periods, whole });
      return demandOrChoice(all) ?? (demandOrChoice(others) === 'choice' ? 'choice' : null);
    },
  });
}

/**
 * A site's clicks now against the usual ones before: all of them, and those of the searches other than for its own name,
 * which is mostly chosen whatever stands beside it.
 */
function longerComparison(
  { gsc, workspace }: Stores,
  site: SiteRow,
  { property, periods, whole }: Omit<ComparedProperty, 'stale'> & { whole: Compared },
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
