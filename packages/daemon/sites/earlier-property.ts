import { get } from '#engine/storage/query.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { type GscSource, listSources } from '#engine/storage/warehouse/sources.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';

/**
 * What became of the figures that a site's last property brought. Where its present one has none yet, they would seem
 * lost. Null where there are none.
 */
export function historyKept(gsc: GscStore, site: SiteRow): string | null {
  const earlier = earlierSources(gsc, site).find(({ source_id }) => hasFigures(gsc, source_id));
  return earlier
    ? `The history of ${earlier.property} is kept, and shows again once that property is chosen in the site's settings`
    : null;
}

/** The properties that a site had before, the last one first. */
export function earlierSources(gsc: GscStore, site: SiteRow): GscSource[] {
  const present = site.gsc_property?.trim();
  return listSources(gsc, site.site_uid).filter(({ property }) => property !== null && property !== present);
}

/** Whether any day was collected from a property, or any between two. */
export function hasFigures(gsc: GscStore, sourceId: number, from = '', to = '9999'): boolean {
  const day = get(
    gsc.db,
    'SELECT 1 FROM gsc_partition_log WHERE source_id = :sourceId AND date BETWEEN :from AND :to LIMIT 1',
    { sourceId, from, to },
  );
  return day !== null;
}
