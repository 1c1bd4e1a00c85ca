import { all } from '#engine/storage/query.ts';
import { originOf, pageOrigins } from '#engine/storage/warehouse/page-origins.ts';
import { wereClicked } from '#engine/storage/warehouse/property-days.ts';
import { NOT_BEING_PURGED } from '#engine/storage/workspace/site-removal.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { bareHost } from '#shared/google-properties.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { searchPropertyOf } from './search-property.ts';

type Stores = Pick<TaskStores, 'gsc' | 'workspace'>;
type Addressed = Pick<SiteRow, 'domain' | 'url'>;

/** Where the pages of a site's Search Console property begin, such as "https://shop.example.com". */
export interface PropertyOrigins {
  own: readonly string[];
  /** Those of other sites, whether Drumel knows them or not. */
  others: readonly string[];
}

/**
 * A property can hold several sites. A page belongs to the site of its host, or else of the nearest domain above it: the
 * shop at a subdomain is the business's own, unless it is a site by itself.
 */
export function propertyOrigins({ gsc, workspace }: Stores, site: SiteRow): PropertyOrigins {
  const linked = site.gsc_property?.trim() ?? '';
  const property = normalizeDomain(bareHost(linked));
  const isWholeDomain = linked.startsWith('sc-domain:');
  // A site can have had another property before, whose pages are still there.
  const inProperty = pageOrigins(gsc).filter(
    ({ host }) => host === property || (isWholeDomain && host.endsWith(`.${property}`)),
  );
  // Only the site in that folder is counted there.
  if (!isWholeDomain && (URL.parse(linked)?.pathname ?? '/') !== '/') {
    return { own: inProperty.map(({ origin }) => origin), others: [] };
  }
  const ownHosts = hostsOf(site);
  const otherHosts = sitesAround(workspace, site, property).flatMap(hostsOf);
  const found = inProperty.map(({ origin, host }) => {
    const hosts = domainsAbove(host);
    const nearest = hosts.find((each) => ownHosts.includes(each) || otherHosts.includes(each)) ?? '';
    // The domain above a site's own has another site, also where Drumel doesn't know it.
    const isAbove = isWholeDomain && nearest === '' && ownHosts.some((own) => own.endsWith(`.${host}`));
    // Of two sites in folders of one host, each has all of it: nobody can tell their pages apart.
    return { origin, isOwn: ownHosts.includes(nearest), isOthers: isAbove || otherHosts.includes(nearest) };
  });
  const listed = (those: typeof found) => those.map(({ origin }) => origin);
  // A site that moved may be found only at an address that isn't its own yet, or any more, but never at another site's.
  const hasMoved =
    found.some(({ isOwn, isOthers }) => !isOwn && !isOthers) &&
    !isFoundAt({ gsc }, site, listed(found.filter(({ isOwn }) => isOwn)));
  return {
    own: listed(found.filter(({ isOwn, isOthers }) => isOwn || (hasMoved && !isOthers))),
    others: listed(found.filter(({ isOwn, isOthers }) => isOthers || (!hasMoved && !isOwn))),
  };
}

/** Whether a site was clicked at some addresses lately. What it had there before it moved is still stored. */
function isFoundAt({ gsc }: Pick<Stores, 'gsc'>, site: SiteRow, addresses: readonly string[]): boolean {
  const property = searchPropertyOf(gsc, site);
  if (!property?.dataThrough || addresses.length === 0) return false;
  const { dataThrough } = property;
  return wereClicked(gsc, property, { at: addresses }, addDays(dataThrough, -27), dataThrough);
}

/** Tells which pages of its property are a site's own. */
export function ownPages(stores: Stores, site: SiteRow): (address: string) => boolean {
  const own = new Set(propertyOrigins(stores, site).own);
  return (address) => own.has(originOf(address));
}

function hostsOf({ domain, url }: Addressed): string[] {
  return [normalizeDomain(domain), normalizeDomain(url)];
}

/** A host and all that it is a subdomain of, the nearest first. */
function domainsAbove(host: string): string[] {
  const labels = host.split('.');
  return labels.map((_, index) => labels.slice(index).join('.'));
}

/** The few that may have pages in a property. To read all of hundreds of sites for each of them would take seconds. */
function sitesAround({ db }: WorkspaceStore, site: SiteRow, property: string): Addressed[] {
  return all(
    db,
    `SELECT domain, url FROM sites
     WHERE site_uid <> :siteUid AND ${NOT_BEING_PURGED}
       AND (instr(domain, :property) OR instr(url, :property) OR gsc_property = :linked)`,
    { siteUid: site.site_uid, property, linked: site.gsc_property },
  );
}
