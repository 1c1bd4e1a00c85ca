import type { SiteRecord as WindowSiteRecord } from '#bridge/records/site-record.ts';
import type { SiteRecord } from '#shared/daemon-registry/outputs/sites.ts';
import { siteTags } from '#shared/site-tags.ts';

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
