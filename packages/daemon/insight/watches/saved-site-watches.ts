/*
 * Turns the stored watches of a site into the answer that callers get, with every figure and date
 * null and the state `saved`. It is the whole answer after a change, and the base that
 * `siteWatches` fills in when there is search data.
 */
import { getSavedWatches } from '#engine/storage/workspace/saved-watches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { SiteWatches } from '#shared/history/site-watches.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';
import { searchScope } from '../../sites/search-scope.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';

/** A site's watches as they are saved, without any figures. */
export function savedSiteWatches(
  { gsc, workspace }: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
): SiteWatches {
  // Without a search property the scope is worked out from the site itself, so `queryScope` is
  // still filled in.
  const { items, pinnedPath } = getSavedWatches(workspace, site.site_uid);
  return {
    siteUid: site.site_uid,
    pinnedPath,
    through: null,
    previousStart: null,
    previousEnd: null,
    currentStart: null,
    queryScope: searchPropertyOf(gsc, site)?.filterScope ?? searchScope(site),
    state: 'saved',
    items: items.map((item) => ({ ...item, previous: null, current: null })),
  };
}
