import { overwriteDeleted } from '#engine/site-data/overwrite-deleted.ts';
import {
  countSiteRows,
  deleteSiteRows,
  type SoughtSite,
  type TreatedRows,
} from '#engine/site-data/site-rows.ts';
import { takeKnownIds } from '#engine/storage/warehouse/interned-texts.ts';
import type { TaskStores } from '../store-work/task-stores.ts';

export function countSiteSearches({ gsc }: TaskStores, site: SoughtSite): TreatedRows {
  return countSiteRows(gsc.db, 'gsc', site);
}

export function countSiteRecords({ workspace }: TaskStores, site: SoughtSite): TreatedRows {
  return countSiteRows(workspace.db, 'workspace', site);
}

export function deleteSiteSearches({ gsc }: TaskStores, site: SoughtSite): TreatedRows {
  // Texts that no other site has seen go with it.
  takeKnownIds(gsc);
  return deleteSiteRows(gsc.db, 'gsc', site);
}

export function overwriteDeletedSearches({ gsc }: TaskStores): void {
  overwriteDeleted(gsc.db);
  // The whole file has gone into its log. The service would stand still for as long as it takes to bring that back.
  gsc.db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
}
