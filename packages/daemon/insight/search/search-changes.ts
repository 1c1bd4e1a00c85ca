/*
 * Answers a request for a site's search changes by joining the totals of two periods with the
 * pages and queries behind them. The totals come first, because they also yield the property and
 * periods that both rankings must share. Their coverage then decides which caveats are given.
 */
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { SiteSearchChanges } from '#shared/search/search-changes.ts';
import { requireSite } from '../../sites/require-site.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { pageRankings } from './compare-pages.ts';
import { latestSearches } from './latest-searches.ts';
import { queryRankings } from './query-rankings.ts';
import { noRankings } from './row-coverage.ts';
import { rowCaveats } from './search-caveats.ts';

/**
 * The clock comes with the request, as whether the figures are stale depends on it.
 */
export type SearchChangesRequest = DaemonInput<'site.searchChanges'> & { now: Date };

const DEFAULT_DAYS = 28;

/** How a site's searches changed lately, with the pages and queries that gained or lost most clicks. */
export function searchChanges(
  stores: TaskStores,
  { siteUid, days = DEFAULT_DAYS, totalsOnly = false, limit, now }: SearchChangesRequest,
): SiteSearchChanges {
  const site = requireSite(stores.workspace, { siteUid });
  const { searches, compared } = latestSearches(stores, site, days, now);
  const { filterScope } = searches;
  // Empty rankings keep the answer's shape the same, and no caveats are given about rows that were
  // not looked for.
  if (compared === null || totalsOnly) {
    return { ...searches, ...noRankings(filterScope), caveats: [] };
  }
  const { property, periods } = compared;
  const pages = pageRankings(stores, site, property, periods, limit);
  // An undefined limit falls back to the default of the ranking, which is 5 each way for queries.
  const queries = queryRankings(stores.gsc, property, periods, limit);
  return { ...searches, pages, queries, caveats: rowCaveats(days, filterScope, { pages, queries }) };
}
