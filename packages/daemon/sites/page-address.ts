import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { normalizePageUrl } from '#shared/page-url.ts';

type Site = Pick<SiteRow, 'url'>;

/** What a path may be long, wherever one is given or kept. */
const LONGEST_PATH = 2048;

/**
 * The addresses that a page of the site may have in Search Console, which counts secure and plain ones apart, and
 * those with and without "www.".
 */
export function pageAddresses({ url }: Site, path: string): string[] {
  const host = URL.parse(url)?.host;
  if (!host) return [];
  const twin = host.startsWith('www.') ? host.slice(4) : `www.${host}`;
  return ['https', 'http'].flatMap((scheme) => [host, twin].map((each) => `${scheme}://${each}${path}`));
}

/** The same for a page of which one address is known, on whatever host: a site's subdomains can be its own. */
export function otherAddresses(address: string): string[] {
  const path = pathOnSite({ url: address }, address);
  return path === null ? [address] : pageAddresses({ url: address }, path);
}

/** One text for all addresses of a page, also those to which a campaign added its marks. */
export function pageKey(address: string): string {
  return normalizePageUrl(address).replace(/^https?:\/\/(?:www\.)?/, '');
}

/** The path by which a page is found again. Null for one of another host, whose path may be a page of the site too. */
export function pathOnSite(site: Site, address: string): string | null {
  const page = URL.parse(address);
  const path = page ? page.pathname + page.search : '';
  return path.length <= LONGEST_PATH && pageAddresses(site, path).includes(address) ? path : null;
}

/** The path of a page that somebody typed, as a path or as a whole address. Null when it is no page of the site. */
export function typedPath(site: Site, typed: string): string | null {
  const text = typed.trim();
  // Put together rather than resolved: "//prices" would be another host.
  const address = text.startsWith('/') ? pageAddresses(site, text)[0] : text;
  const page = address === undefined ? null : URL.parse(address);
  return page && pathOnSite(site, page.origin + page.pathname + page.search);
}
