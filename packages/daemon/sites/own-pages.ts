import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { remembered } from '#shared/remembered.ts';

/** A property can hold several sites, and each of its pages belongs to one of them. */
export function ownPages(workspace: WorkspaceStore, site: SiteRow): (address: string) => boolean {
  const others = new Set(otherDomains(workspace, site));
  return remembered((address) => !others.has(normalizeDomain(address)));
}

/** By which it is told whose a page is. */
export function otherDomains(workspace: WorkspaceStore, { site_uid }: SiteRow): string[] {
  return listSites(workspace)
    .filter((site) => site.site_uid !== site_uid)
    .map(({ domain }) => domain);
}
