import type { SearchItem } from '#engine/storage/warehouse/search-item.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { SearchRankings, SiteSearchChanges } from '#shared/search/search-changes.ts';
import { ownPages } from '../../sites/own-pages.ts';
import { requireSite } from '../../sites/require-site.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { latestSearches } from './latest-searches.ts';
import { noCoverage } from './row-coverage.ts';
import { rowCaveats } from './search-caveats.ts';
import { searchRankings } from './search-rankings.ts';

export type SearchChangesRequest = DaemonInput<'site.searchChanges'> & { now: Date };

const DEFAULT_DAYS = 28;

/** How a site's searches changed lately, with the pages and queries that gained or lost most clicks. */
export function searchChanges(
  stores: TaskStores,
  { siteUid, days = DEFAULT_DAYS, totalsOnly = false, limit, now }: SearchChangesRequest,
): SiteSearchChanges {
  const site = requireSite(stores.workspace, { siteUid });
  const { searches, compared } = latestSearches(stores, site, days, now);
  const isOwn = ownPages(stores, site);
  const ranked = (item: SearchItem): SearchRankings => {
    if (compared === null || totalsOnly) {
      return { ...noCoverage(item, searches.filterScope), gains: [], losses: [] };
    }
    const { property, periods } = compared;
    return searchRankings(stores.gsc, property, item, periods, {
      limit,
      ...(item === 'page' && { isOwn }),
    });
  };
  const [pages, queries] = [ranked('page'), ranked('query')];
  return {
    ...searches,
    pages,
    queries,
    caveats: compared && !totalsOnly ? rowCaveats(days, searches.filterScope, { pages, queries }) : [],
  };
}
