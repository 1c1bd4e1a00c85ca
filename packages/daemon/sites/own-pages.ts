import { all } from '#engine/storage/query.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { originOf, pageOrigins } from '#engine/storage/warehouse/page-origins.ts';
import { getClickedDays, wereClicked } from '#engine/storage/warehouse/property-days.ts';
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
  const unknown = listed(found.filter(({ isOwn, isOthers }) => !isOwn && !isOthers));
  const movedTo = new Set(newAddresses(gsc, site, listed(found.filter(({ isOwn }) => isOwn)), unknown));
  return {
    own: listed(found.filter(({ origin, isOwn }) => isOwn || movedTo.has(origin))),
    others: listed(
      found.filter(({ origin, isOwn, isOthers }) => isOthers || !(isOwn || movedTo.has(origin))),
    ),
  };
}

/**
 * Which addresses that are no known site's a site has moved to. It may be found only at one that isn't its own yet, or any
 * more. What it had at its own before is still stored, and one that was clicked beside that all along is another site's.
 */
function newAddresses(
  gsc: GscStore,
  site: SiteRow,
  own: readonly string[],
  unknown: readonly string[],
): readonly string[] {
  if (own.length === 0 || unknown.length === 0) return unknown;
  const property = searchPropertyOf(gsc, site);
  if (!property?.dataThrough) return [];
  const { dataThrough } = property;
  if (wereClicked(gsc, property, { at: own }, addDays(dataThrough, -27), dataThrough)) return [];
  return keptUntilChanged(gsc, `moved to ${JSON.stringify([property, own, unknown])}`, () => {
    const clicked = getClickedDays(gsc, property, own);
    if (!clicked) return [];
    // Google goes over to a new address within weeks.
    const until = [addDays(clicked.first, 6), addDays(clicked.last, -56)].toSorted().at(-1)!;
    return unknown.filter((address) => !wereClicked(gsc, property, { at: [address] }, clicked.first, until));
  });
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
