import { all, get } from '#engine/storage/query.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { gscPropertyCounts } from '#shared/google-properties.ts';
import { withOrWithoutWww } from './site-address.ts';

/**
 * Where a site answers, if its property doesn't count it there: a move, if only to https or to "www.", takes its clicks
 * away. A property for a folder of the site may be meant.
 */
export function uncountedAddress({ db }: WorkspaceStore, site: SiteRow): string | null {
  // Before the settings were changed, another address may have been asked. No answer says nothing of where the site is.
  const look = get<{ address: string }>(
    db,
    `SELECT final_url AS address FROM site_checks
     WHERE site_uid = :siteUid AND checked_at >= :since AND final_url IS NOT NULL
     ORDER BY checked_at DESC, id DESC LIMIT 1`,
    { siteUid: site.site_uid, since: site.updated_at },
  );
  if (!look) return null;
  const { origin } = new URL(look.address);
  return isCountedAt(site, origin) ? null : origin;
}

/** Whether a site answered where its property counts it, as far back as checks are kept: about a week. */
export function wasCountedLately({ db }: WorkspaceStore, site: SiteRow): boolean {
  const looks = all<{ address: string }>(
    db,
    `SELECT DISTINCT final_url AS address FROM site_checks
     WHERE site_uid = :siteUid AND outcome = 'ok' AND final_url IS NOT NULL`,
    { siteUid: site.site_uid },
  );
  return looks.some(({ address }) => isCountedAt(site, new URL(address).origin));
}

function isCountedAt({ gsc_property, url }: SiteRow, origin: string): boolean {
  const [, property] = /^(https?:\/\/[^/]+|.*)/i.exec(gsc_property!.trim())!;
  return countedAt(url, origin).some((address) => gscPropertyCounts(property!, address));
}

export function uncountedInWords(workspace: WorkspaceStore, site: SiteRow): string | null {
  const address = uncountedAddress(workspace, site);
  return (
    address &&
    `The Search Console property doesn't count ${address}, where the site answers. If it is to stay there, choose the property of that address in the site's settings.`
  );
}

/**
 * Where Google may count a site that was asked at one address and answered at another. Unless it led from one to the
 * other, it may answer with "www." as well as without, and at https, which Google prefers.
 */
function countedAt(asked: string, found: string): string[] {
  const { host, protocol } = new URL(asked);
  const other = new URL(found).host === host ? withOrWithoutWww(found) : null;
  const addresses = other ? [found, other] : [found];
  return protocol === 'https:'
    ? addresses
    : [...addresses, ...addresses.map((address) => address.replace('http:', 'https:'))];
}
