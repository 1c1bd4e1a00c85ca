import { all } from '#engine/storage/query.ts';
import { NOT_BEING_PURGED } from '#engine/storage/workspace/site-removal.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { remembered } from '#shared/remembered.ts';

/**
 * A property can hold several sites, and each of its pages belongs to one of them: that of its host, or else of the
 * nearest domain above it. Only what is no other site's can be this one's, too.
 */
export function ownPages(workspace: WorkspaceStore, site: SiteRow): (address: string) => boolean {
  const own = normalizeDomain(site.domain);
  const others = new Set(otherDomains(workspace, site));
  return remembered((address) => {
    const owner = domainsAbove(normalizeDomain(address)).find(
      (domain) => domain === own || others.has(domain),
    );
    return owner === undefined || owner === own;
  });
}

/** A host and all that it is a subdomain of, the nearest first. */
function domainsAbove(host: string): string[] {
  const labels = host.split('.');
  return labels.map((_, index) => labels.slice(index).join('.'));
}

/** The domains of all other sites, which tell whose a page is. */
export function otherDomains({ db }: WorkspaceStore, { site_uid: siteUid }: SiteRow): string[] {
  const others = all<{ domain: string }>(
    db,
    `SELECT domain FROM sites WHERE site_uid <> :siteUid AND ${NOT_BEING_PURGED} ORDER BY name`,
    { siteUid },
  );
  return others.map(({ domain }) => domain);
}
