import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import { getKeywordMetricsForSite } from '#engine/storage/spend/keyword-metrics.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { SiteOpportunities } from '#shared/daemon-registry/outputs/site-lenses.ts';

/** Adds how often each query is searched for in a month where the site is, if a paid check or an import has told it. */
export function withSearchVolumes(
  dfs: DfsStore,
  { site_uid: siteUid, default_location_code: place, language_code: language }: SiteRow,
  { quickWins, ...opportunities }: SiteOpportunities,
): SiteOpportunities {
  const { byKeyword } = getKeywordMetricsForSite(dfs, siteUid, place, language);
  const volumeOf = (query: string) => byKeyword.get(normalizeKeyword(query))?.search_volume ?? null;
  return {
    ...opportunities,
    quickWins: quickWins.map((win) => ({ ...win, searchVolume: volumeOf(win.query) })),
  };
}
