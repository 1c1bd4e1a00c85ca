import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { listSources } from '#engine/storage/warehouse/sources.ts';
import { normaliseGscProperty } from '#shared/google-properties.ts';
import { hasFigures } from './earlier-property.ts';

/**
 * A property as it is spelled where the site's figures from it are kept. Under another spelling of the same one, the
 * site would begin anew with no figures at all.
 */
export function spelledAsKept(gsc: GscStore, siteUid: string, property: string): string {
  const given = property.trim();
  const kept = listSources(gsc, siteUid)
    .filter(
      (source) => source.property && normaliseGscProperty(source.property) === normaliseGscProperty(given),
    )
    .filter((source) => hasFigures(gsc, source.source_id))
    .map((source) => source.property!);
  return kept.includes(given) ? given : (kept[0] ?? given);
}
