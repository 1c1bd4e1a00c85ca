import { get } from '#engine/storage/query.ts';
import { activeScope, getLatestFinalDate } from '#engine/storage/warehouse/coverage.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { PropertyScope } from '#engine/storage/warehouse/property-days.ts';
import { getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { searchScope } from './search-scope.ts';

/** Google keeps 16 months, so that no earlier day can be collected anew. */
const DAYS_KEPT = 480;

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
  const wanted = searchScope(site);
  const isAbroad = wanted === UNFILTERED && site.country_code;
  const filterScope = isAbroad
    ? fullestScope(gsc, source.source_id)
    : activeScope(gsc, source.source_id, wanted);
  const dataThrough = getLatestFinalDate(gsc, siteUid, filterScope);
  return { siteUid, sourceId: source.source_id, filterScope, dataThrough };
}

/**
 * Sites abroad used to be collected as Australian. Until as many of their days are collected anew, those are shown: no
 * history is missing meanwhile, and none is joined to figures that count far more.
 */
function fullestScope(gsc: GscStore, sourceId: number): string {
  const fullest = get<{ scope: string }>(
    gsc.db,
    `SELECT filter_scope AS scope FROM gsc_partition_log
     WHERE source_id = :sourceId AND search_type = 'web' AND grain = 'property_anchor' AND final_at_fetch = 1
       AND date > (SELECT date(max(date), :kept) FROM gsc_partition_log WHERE source_id = :sourceId)
     GROUP BY scope ORDER BY count(*) DESC, scope = :wanted DESC LIMIT 1`,
    { sourceId, kept: `-${DAYS_KEPT} days`, wanted: UNFILTERED },
  );
  return fullest?.scope ?? UNFILTERED;
}
