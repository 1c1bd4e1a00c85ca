import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { originOf, pageOrigins } from '#engine/storage/warehouse/page-origins.ts';
import { getClickedDays } from '#engine/storage/warehouse/property-days.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { bareHost } from '#shared/google-properties.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { sitesWithin } from './own-hosts.ts';
import { searchPropertyOf } from './search-property.ts';
import { tookOver } from './took-over.ts';

type Stores = Pick<TaskStores, 'gsc' | 'workspace'>;

/** Where the pages of a site's Search Console property begin, such as "https://shop.example.com". */
export interface PropertyOrigins {
  own: readonly string[];
  /** Those of other sites, whether Drumel knows them or not. */
  others: readonly string[];
  /** Those of the others that are no known site's. */
  unknown: readonly string[];
}

/**
 * A property can hold several sites. An address of none that Drumel knows is another site's as well, unless the site has
 * moved there, or from there.
 */
export function propertyOrigins({ gsc, workspace }: Stores, site: SiteRow): PropertyOrigins {
  const linked = site.gsc_property?.trim() ?? '';
  const property = normalizeDomain(bareHost(linked));
  const isWholeDomain = linked.startsWith('sc-domain:');
  const isWithin = (host: string) => host === property || (isWholeDomain && host.endsWith(`.${property}`));
  const sitesAt = sitesWithin(workspace, [property]);
  // A site can have had another property before, whose pages are still there.
  const found = pageOrigins(gsc)
    .filter(({ host }) => isWithin(host))
    .map(({ origin, host }) => ({ origin, sites: sitesAt(host) }));
  // Only the site in that folder is counted there.
  if (!isWholeDomain && (URL.parse(linked)?.pathname ?? '/') !== '/') {
    return { own: found.map(({ origin }) => origin), others: [], unknown: [] };
  }
  const { site_uid: siteUid, domain, url } = site;
  const originsOf = (isSo: (sites: readonly string[]) => boolean) =>
    found.flatMap(({ origin, sites }) => (isSo(sites) ? origin : []));
  const known = originsOf((sites) => sites.includes(siteUid));
  // Of two sites in folders of one host, each has all of it: nobody can tell their pages apart.
  const others = originsOf((sites) => sites.some((each) => each !== siteUid));
  const nobodys = originsOf((sites) => sites.length === 0);
  const isElsewhere = ![domain, url].some((address) => isWithin(normalizeDomain(address)));
  const gained = isElsewhere ? nobodys : movedAddresses(gsc, site, known, nobodys);
  const unknown = nobodys.filter((origin) => !gained.includes(origin));
  return { own: [...known, ...gained], others: [...others, ...unknown], unknown };
}

/** Those of some addresses that a site moved to from its known ones, or had before them. */
function movedAddresses(
  gsc: GscStore,
  site: SiteRow,
  known: readonly string[],
  addresses: readonly string[],
): readonly string[] {
  const property = searchPropertyOf(gsc, site);
  if (!property?.dataThrough || known.length === 0 || addresses.length === 0) return [];
  const { dataThrough } = property;
  // All are kept as one answer: only a few answers are, and each site in a shared property asks again and again.
  const moves = keptUntilChanged(gsc, 'moves', () => new Map<string, readonly string[]>());
  return moves.getOrInsertComputed(JSON.stringify([property, known, addresses]), () => {
    const groups = [known, ...addresses.map((address) => [address])];
    const [ofKnown, ...ofAddresses] = getClickedDays(gsc, property, groups, dataThrough);
    return addresses.filter((_, index) => tookOver(ofKnown!, ofAddresses[index]!, dataThrough));
  });
}

/** Tells which pages of its property are a site's own. */
export function ownPages(stores: Stores, site: SiteRow): (address: string) => boolean {
  const own = new Set(propertyOrigins(stores, site).own);
  return (address) => own.has(originOf(address));
}
