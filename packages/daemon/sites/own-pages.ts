import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';

/** A property can hold several sites, and each of its pages belongs to one of them. */
export function ownPages(workspace: WorkspaceStore, { site_uid }: SiteRow): (address: string) => boolean {
  const others = listSites(workspace).filter((site) => site.site_uid !== site_uid);
  const domains = new Set(others.map(({ domain }) => domain));
  return (address) => !domains.has(normalizeDomain(address));
}
