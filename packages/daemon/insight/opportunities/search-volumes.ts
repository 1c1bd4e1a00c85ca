import { countryToBuyOf } from '#dfs/keyword-metrics.ts';
import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import { getKeywordMetricsForSite } from '#engine/storage/spend/keyword-metrics.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { SiteOpportunities } from '#shared/daemon-registry/outputs/site-lenses.ts';

/**
 * Adds how often each query is searched for in a month where the site is, if a paid check or an import has told it. What
 * is known of its own city goes before what is known of the country.
 */
export function withSearchVolumes(
  dfs: DfsStore,
  { site_uid: siteUid, default_location_code: place, language_code: language }: SiteRow,
  { quickWins, ...opportunities }: SiteOpportunities,
): SiteOpportunities {
  const known = [...new Set([place, countryToBuyOf(place)])].map(
    (code) => getKeywordMetricsForSite(dfs, siteUid, code, language).byKeyword,
  );
  const volumeOf = (query: string) => {
    const keyword = normalizeKeyword(query);
    return known.find((figures) => figures.has(keyword))?.get(keyword)?.search_volume ?? null;
  };
  return {
    ...opportunities,
    quickWins: quickWins.map((win) => ({ ...win, searchVolume: volumeOf(win.query) })),
  };
}
