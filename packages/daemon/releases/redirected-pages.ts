import { all } from '#engine/storage/query.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { pageKey } from '#shared/page-address.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { releaseCoversPage } from '#shared/releases/route-freeze.ts';

/** A page that leads to another. */
export interface RedirectedPage {
  from: string;
  to: string;
}

/** The pages that lead to others at the site's own host, by the latest daily look at each. */
export function redirectedPages({ db }: WorkspaceStore, site: SiteRow): RedirectedPage[] {
  const isOwn = (address: string) => normalizeDomain(address) === normalizeDomain(site.url);
  return all<RedirectedPage>(
    db,
    `SELECT url AS "from", final_url AS "to" FROM site_fetches
     WHERE http_status = 200 AND final_url <> url AND id IN (
       SELECT max(id) FROM site_fetches WHERE site_uid = :siteUid AND target = 'url' GROUP BY url
     )`,
    { siteUid: site.site_uid },
  ).filter(({ from, to }) => isOwn(from) && isOwn(to) && pageKey(from) !== pageKey(to));
}

/**
 * Under which addresses the pages of a release are counted besides those that it names: all that a renamed page has had. A
 * page that was there before only took others in.
 */
export function otherAddressesOf(
  redirected: readonly RedirectedPage[],
  pages: readonly string[],
  wasThere: (page: string) => boolean,
): string[] {
  const isNamed = (address: string) => releaseCoversPage(pages, parsePageUrl(address)!.path);
  const renamed = redirected
    .filter(({ from, to }) => (isNamed(from) || isNamed(to)) && !wasThere(to))
    .map(({ to }) => pageKey(to));
  return redirected.filter(({ to }) => renamed.includes(pageKey(to))).flatMap(({ from, to }) => [from, to]);
}
