import { cleanSearch, normalizePageUrl } from './page-url.ts';

interface Site {
  url: string;
}

/** What a path may be long, wherever one is given or kept. */
const LONGEST_PATH = 2048;
/** With a scheme, the longest host that there can be, and a port. */
const LONGEST_TYPED = LONGEST_PATH + 267;
/** What a sentence or a list leaves around an address, or a star that stands for the pages below it. */
const AROUND = /^["'“”‘’<]+|["'“”‘’>.,;*]+$/g;
/** How an address of another host begins. But some sites have all their pages below "index.php/". */
const ELSEWHERE = /^(https?:|www\.|(?!index\.)[^/?]+\.[^/?]+\/)/i;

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

/** One text for all addresses of a page, also those to which a campaign added its marks. */
export function pageKey(address: string): string {
  return normalizePageUrl(address).replace(/^https?:\/\/(?:www\.)?/, '');
}

/** An address as people know it: without a campaign's marks, and without the place on the page to which Google also leads. */
export function withoutMarks(address: string): string {
  return address.replace(/#.*/s, '').replace(/\?.*/s, cleanSearch);
}

/** The folder for its index file: mostly they are one page, and sites link to both. */
export function withoutIndexFile(address: string): string {
  return address.replace(/(?<=\/)(index|default)\.\w+$/i, '');
}

/** The link of a Business Profile on the map is marked, to be told apart. What stands there takes no place among the results. */
export function isProfileLink(address: string): boolean {
  return /[?&]utm_/i.test(address);
}

/** The path by which a page is found again. Null for one of another host, whose path may be a page of the site too. */
export function pathOnSite(site: Site, address: string): string | null {
  const page = URL.parse(address);
  const path = page ? page.pathname + page.search : '';
  return path.length <= LONGEST_PATH && pageAddresses(site, path).includes(address) ? path : null;
}

/** The path of a page that is given as a path or as a whole address. Null when it is no page of the site. */
export function typedPath(site: Site, typed: string): string | null {
  const text = typed.trim();
  // Put together rather than resolved: "//prices" would be another host.
  const address = text.startsWith('/') ? pageAddresses(site, text)[0] : text;
  const page = address === undefined ? null : URL.parse(address);
  return page && pathOnSite(site, page.origin + page.pathname + page.search);
}

/** What was typed, without what a sentence or a list leaves around it. Empty where it is too long for an address. */
export function typedAddress(typed: string): string {
  const text = typed.trim();
  // To browsers, both slashes are one.
  return text.length > LONGEST_TYPED ? '' : text.replaceAll('\\', '/').replace(AROUND, '');
}

/** The addresses of a page that is given by its exact path, or of one that no page of the site can have. */
export function exactAddresses(site: Site, typed: string): string[] {
  return pageAddresses(site, typedPath(site, typed) ?? typed);
}

/**
 * The page that somebody means who types one for a Work Order or a release: a path of the site, or the address of a page
 * elsewhere. Null for what can't be one page, such as two with a blank or a semicolon between them.
 */
export function pageMeant(site: Site, typed: string): string | null {
  const text = typedAddress(typed);
  if (/^(the )?home([ -]?page)?$/i.test(text)) return '/';
  if (text === '' || /\s|[,;|]\//.test(text)) return null;
  if (/^\/(?!\/)/.test(text)) return typedPath(site, text);
  // Without a scheme, it is still an address.
  const address = /^https?:/i.test(text) ? text : `https://${text}`;
  const own = typedPath(site, address);
  if (own !== null) return own;
  if (ELSEWHERE.test(text)) return URL.parse(address)?.href ?? null;
  return /^[a-z]+:/i.test(text) ? null : typedPath(site, text.replace(/^\/*/, '/'));
}
