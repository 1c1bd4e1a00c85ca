import { all } from '#engine/storage/query.ts';
import { listSources } from '#engine/storage/warehouse/sources.ts';
import type { SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import { NOT_BEING_PURGED } from '#engine/storage/workspace/site-removal.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { bareHost } from '#shared/google-properties.ts';
import { remembered } from '#shared/remembered.ts';
import type { TaskStores } from '../store-work/task-stores.ts';

type Addressed = Pick<SiteRow, 'site_uid' | 'domain' | 'url'>;

/**
 * Tells which known sites a page or a whole host belongs to, within some domains: those of the nearest domain at or above
 * it. So the shop at a subdomain is the business's own, unless it is a site by itself.
 */
export function sitesWithin(
  workspace: WorkspaceStore,
  domains: readonly string[],
): (address: string) => string[] {
  const places = listAddressed(workspace, domains).flatMap(({ site_uid: siteUid, domain, url }) => [
    { siteUid, host: domain, folder: '' },
    { siteUid, host: normalizeDomain(url), folder: URL.parse(url)?.pathname.replace(/\/$/, '') ?? '' },
  ]);
  const byHost = Map.groupBy(places, ({ host }) => host);
  return remembered((address) => {
    const nearest = domainsAbove(normalizeDomain(address)).find((host) => byHost.has(host));
    const found = (nearest && byHost.get(nearest)) || [];
    const page = address.includes('://') ? URL.parse(address) : null;
    const above = page ? found.filter(({ folder }) => `${page.pathname}/`.startsWith(`${folder}/`)) : found;
    // Of sites in folders of one host, a page is that of the innermost, and the host that of each.
    const innermost = page ? Math.max(...above.map(({ folder }) => folder.length)) : 0;
    return above.flatMap(({ siteUid, folder }) => (folder.length < innermost ? [] : siteUid));
  });
}

/** Tells which pages and hosts are at a site's present address. */
export function presentAddresses(
  workspace: WorkspaceStore,
  site: Addressed,
): (address: string | null | undefined) => boolean {
  const sitesAt = sitesWithin(workspace, [site.domain, normalizeDomain(site.url)]);
  return (address) => sitesAt(address ?? '').includes(site.site_uid);
}

/**
 * Tells which pages and hosts are a site's own, wherever they were found. After a move, searches and listings show its
 * earlier domain for months. That is its own as well, unless another site is there now.
 */
export function ownAddresses(
  { gsc, workspace }: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: Addressed,
): (address: string | null | undefined) => boolean {
  const earlier = earlierDomains({ gsc, workspace }, site);
  const sitesAt = sitesWithin(workspace, [site.domain, normalizeDomain(site.url), ...earlier]);
  const wasThere = (address: string) =>
    domainsAbove(normalizeDomain(address)).some((host) => earlier.includes(host));
  return (address) => {
    const sites = sitesAt(address ?? '');
    return sites.length > 0 ? sites.includes(site.site_uid) : wasThere(address ?? '');
  };
}

/**
 * Those of its earlier Search Console properties at which it was seen, as one can have been chosen by mistake. Who has only
 * a folder shares the rest with others, as who is below a domain does.
 */
function earlierDomains(
  { gsc, workspace }: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: Addressed,
): string[] {
  const around = [site.domain, normalizeDomain(site.url)].flatMap(domainsAbove);
  const left = listSources(gsc, site.site_uid).flatMap(({ property }) => {
    const host = bareHost(property ?? '');
    const isFolder = /^https?:\/\/[^/]+\/./i.test(property ?? '');
    return host === '' || isFolder || around.includes(host) ? [] : host;
  });
  if (left.length === 0) return [];
  const seenAt = hostsSeen(workspace, site).flatMap(domainsAbove);
  return left.filter((host) => seenAt.includes(host));
}

/** Where a site's own robots.txt was fetched, and from where a home page led to it. */
function hostsSeen(workspace: WorkspaceStore, site: Addressed): string[] {
  const isPresent = presentAddresses(workspace, site);
  const fetched = all<Pick<SiteFetchRow, 'target' | 'url' | 'final_url'>>(
    workspace.db,
    `SELECT DISTINCT target, url, final_url FROM site_fetches
     WHERE site_uid = :siteUid AND (target = 'robots' OR target = 'url' AND final_url <> url)`,
    { siteUid: site.site_uid },
  );
  return fetched
    .filter(
      ({ target, url, final_url }) =>
        target === 'robots' || (URL.parse(url)?.pathname === '/' && isPresent(final_url)),
    )
    .map(({ url }) => normalizeDomain(url));
}

/** The few that may have an address there. To read all of hundreds of sites for each of them would take seconds. */
function listAddressed({ db }: WorkspaceStore, domains: readonly string[]): Addressed[] {
  return all(
    db,
    `SELECT site_uid, domain, url FROM sites
     WHERE ${NOT_BEING_PURGED} AND EXISTS (
       SELECT 1 FROM json_each(:domains) WHERE instr(domain, value) OR instr(lower(url), value)
     )`,
    { domains: JSON.stringify(domains) },
  );
}

/** A host and all that it is a subdomain of, the nearest first. */
function domainsAbove(host: string): string[] {
  const labels = host.split('.');
  return labels.map((_, index) => labels.slice(index).join('.'));
}
