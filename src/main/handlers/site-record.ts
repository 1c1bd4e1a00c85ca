import type { SiteRecord as WindowSiteRecord } from '#bridge/records/site-record.ts';
import type { SiteRecord } from '#shared/daemon-registry/outputs/sites.ts';

/** The stored site as the window reads it. What it has no use for is held back by the contract. */
export function toSiteRecord(site: SiteRecord): WindowSiteRecord {
  return {
    ...site,
    tags: siteTags(site),
    has_gbp: site.has_gbp !== 0,
    has_local_grid: site.has_local_grid !== 0,
    has_repo: site.has_repo !== 0,
  };
}

/** A list that somebody damaged counts as none, so that one site can't keep all others from being shown. */
export function siteTags({ tags_json }: Pick<SiteRecord, 'tags_json'>): string[] {
  try {
    const tags: unknown = JSON.parse(tags_json);
    return Array.isArray(tags) ? tags : [];
  } catch {
    return [];
  }
}
