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
    return { own: found.map(({ origin }) => origin), others: [] };
  }
  const siteUid = site.site_uid;
  const known = found.flatMap(({ origin, sites }) => (sites.includes(siteUid) ? origin : []));
  const isElsewhere = ![site.domain, site.url].some((address) => isWithin(normalizeDomain(address)));
  const owned = found.map(({ origin, sites }) => {
    if (sites.length > 0) return { origin, owners: sites };
    return { origin, owners: [isElsewhere || hasMoved(gsc, site, known, origin) ? siteUid : null] };
  });
  return {
    own: owned.flatMap(({ origin, owners }) => (owners.includes(siteUid) ? origin : [])),
    // Of two sites in folders of one host, each has all of it: nobody can tell their pages apart.
    others: owned.flatMap(({ origin, owners }) => (owners.some((each) => each !== siteUid) ? origin : [])),
  };
}

/** Whether a site moved from its known addresses to another one, or from there. */
function hasMoved(gsc: GscStore, site: SiteRow, known: readonly string[], origin: string): boolean {
  const property = searchPropertyOf(gsc, site);
  if (!property?.dataThrough) return false;
  const { dataThrough } = property;
  // One answer for all sites, as each in a shared property asks again and again.
  const moves = keptUntilChanged(gsc, 'moves', () => new Map<string, boolean>());
  return moves.getOrInsertComputed(JSON.stringify([property, known, origin]), () =>
    tookOver(getClickedDays(gsc, property, known), getClickedDays(gsc, property, [origin]), dataThrough),
  );
}

/** Tells which pages of its property are a site's own. */
export function ownPages(stores: Stores, site: SiteRow): (address: string) => boolean {
  const own = new Set(propertyOrigins(stores, site).own);
  return (address) => own.has(originOf(address));
}
