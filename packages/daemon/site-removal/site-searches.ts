import { emptyLog, overwriteDeleted } from '#engine/site-data/overwrite-deleted.ts';
import {
  countSiteRows,
  deleteSiteRows,
  type SoughtSite,
  type TreatedRows,
} from '#engine/site-data/site-rows.ts';
import type { TaskStores } from '../store-work/store-tasks.ts';

export function countSiteSearches({ gsc }: TaskStores, site: SoughtSite): TreatedRows {
  return countSiteRows(gsc.db, 'gsc', site);
}

export function deleteSiteSearches({ gsc }: TaskStores, site: SoughtSite): TreatedRows {
  return deleteSiteRows(gsc.db, 'gsc', site);
}

/** Answers whether the log could be emptied too. If not, that alone is to be tried again. */
export function overwriteDeletedSearches({ gsc }: TaskStores, { rewrite }: { rewrite: boolean }): boolean {
  if (rewrite) overwriteDeleted(gsc.db);
  return emptyLog(gsc.db);
}
