import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getClickedSearches } from '#engine/storage/warehouse/movements.ts';
import { getPropertyDays } from '#engine/storage/warehouse/property-days.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { brandTest } from '#gsc-segments/query-classifier.ts';
import { periodEnding } from '#shared/history/periods.ts';
import type { Compared, SearchMetrics, SearchMovement } from '#shared/search/search-changes.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { ownNameFinder, ownTermsOf } from '../opportunities/own-name.ts';
import type { ComparedProperty } from '../search/latest-searches.ts';
import { searchMovement } from '../search/query-rankings.ts';
import { periodCoverage } from '../search/row-coverage.ts';
import { searchSeason } from '../search/search-season.ts';
import { demandOrChoice, type SearchedClicks } from './demand-or-choice.ts';
import { type Cause, isHardlyShown, lossCause } from './loss-cause.ts';

/** What is usual is told by so many days before, as chance moves them less. */
const USUAL_DAYS = 84;
/** Far more than bring most of the clicks. */
const MOST_SEARCHES = 200;

/** What cost a site its clicks, by the search that lost most and by what is usual. Null where it lost none, or nobody knows. */
export function siteCause(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  compared: ComparedProperty,
  worst: SearchMovement | undefined,
): Cause | null {
  const { property, periods, whole, stale } = compared;
  if (whole === null || stale) return null;
  const season = searchSeason(stores.gsc, property, periods);
  return lossCause({
    ...whole,
    worst,
    season,
    isOut: isHardlyShown(whole, season),
    demandOrChoice() {
      const usual = usualClicks(stores.gsc, compared, whole);
      const cause = demandOrChoice(usual);
      if (cause !== null) return cause;
      return demandOrChoice(withoutOwnName(stores.workspace, site, usual)) === 'choice' ? 'choice' : null;
    },
  });
}

/** A site's clicks now against the usual ones before. */
function usualClicks(
  gsc: GscStore,
  { property, periods }: ComparedProperty,
  whole: Compared,
): SearchedClicks<SearchMovement> {
  const { siteUid, sourceId, filterScope } = property;
  const { previous, current, days } = periods;
  const times = [Math.floor(USUAL_DAYS / days), 1].find((times) => {
    const rows = { grain: 'query', filterScope } as const;
    const known = periodCoverage(gsc, sourceId, rows, periodEnding(current.endDate, (times + 1) * days));
    return times > 0 && known.finalDays === (times + 1) * days && known.truncatedDays === 0;
  });
  if (times === undefined) return { ...whole, searches: [], times: 1 };
  const { startDate, endDate } = periodEnding(previous.endDate, times * days);
  const windows = { startDate, currentStartDate: current.startDate, endDate: current.endDate };
  const key = `clicked searches ${JSON.stringify([siteUid, sourceId, filterScope, windows])}`;
  const searches = keptUntilChanged(gsc, key, () =>
    getClickedSearches(gsc, property, windows, MOST_SEARCHES).map(searchMovement),
  );
  return {
    previous: meanOf(searchTotals(getPropertyDays(gsc, property, startDate, endDate)), times),
    current: whole.current,
    searches: searches.map((search) => ({ ...search, previous: meanOf(search.previous, times) })),
    times,
  };
}

/** Only those of its other searches: by its own name, a business is mostly chosen whatever stands beside it. */
function withoutOwnName(
  workspace: WorkspaceStore,
  site: SiteRow,
  usual: SearchedClicks<SearchMovement>,
): SearchedClicks {
  const queries = usual.searches.map(({ key }) => key);
  // Until the owner says which searches are for the brand, they are told by its name.
  const { brand_exclude_regex: brandPattern, brand_exclude_flags: brandFlags } = site;
  const areOwn = brandPattern
    ? brandTest({ brandPattern, brandFlags })(queries)
    : queries.map(ownNameFinder(site, ownTermsOf(workspace, site)));
  const searches = usual.searches.filter((_search, at) => !areOwn[at]);
  return {
    previous: searchTotals(searches.map(({ previous }) => previous)),
    current: searchTotals(searches.map(({ current }) => current)),
    searches,
    times: usual.times,
  };
}

function meanOf({ clicks, impressions, position }: SearchMetrics, times: number): SearchMetrics {
  return { clicks: clicks / times, impressions: impressions / times, position };
}
