import { activeScope, getLatestFinalDate } from '#engine/storage/warehouse/coverage.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import type { PropertyScope } from '#engine/storage/warehouse/property-days.ts';
import { getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { searchScope } from './search-scope.ts';

export interface SearchProperty extends PropertyScope {
  /** The latest day whose total is final, or null while there is none. */
  dataThrough: string | null;
}

/** Where the search figures of a site's present property stand; null while there can be none. */
export function searchPropertyOf(gsc: GscStore, site: SiteRow): SearchProperty | null {
  const siteUid = site.site_uid;
  const property = site.gsc_property?.trim();
  const source = getCurrentSource(gsc, siteUid);
  // A property that was changed or unlinked leaves its figures behind.
  if (!property || source?.property !== property) return null;
  const filterScope = activeScope(gsc, source.source_id, searchScope(site));
  const dataThrough = getLatestFinalDate(gsc, siteUid, filterScope);
  return { siteUid, sourceId: source.source_id, filterScope, dataThrough };
}
