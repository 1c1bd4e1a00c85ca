/** One page of a site, however its address was written. A site-relative path has no scheme and no host. */
export interface PageUrl {
  scheme: string | null;
  /** With its port, unless that is the scheme's own. */
  host: string | null;
  path: string;
  /** The query without tracking parameters: empty, or beginning with "?". */
  search: string;
}

/** What advertisers and mailers add to an address, besides everything that begins with "utm_". */
export const TRACKING_PARAM_NAMES: ReadonlySet<string> = new Set([
  'gclid',
  'gbraid',
  'wbraid',
  'dclid',
  'fbclid',
  'msclkid',
  'yclid',
  'twclid',
  'ttclid',
  'li_fat_id',
  'igshid',
  'mc_cid',
  'mc_eid',
  '_ga',
  '_gl',
  '_hsenc',
  '_hsmi',
  'srsltid',
]);

/** The key under which every spelling of one page's address meets; empty text for blank input. */
export function normalizePageUrl(input: string | null | undefined): string {
  const page = parsePageUrl(input);
  if (!page) return '';
  const origin = page.scheme === null ? '' : `${page.scheme}://${page.host}`;
  return origin + page.path + page.search;
}

export function parsePageUrl(input: string | null | undefined): PageUrl | null {
  const text = input?.trim();
  if (!text) return null;
  const url = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? URL.parse(text) : null;
  if (url) {
    return {
      scheme: url.protocol.slice(0, -1),
      host: url.host.toLowerCase(),
      path: cleanPath(url.pathname),
      search: cleanSearch(url.search),
    };
  }
  const [address] = text.split('#', 1) as [string];
  const query = address.indexOf('?');
  const [path, search] = query < 0 ? [address, ''] : [address.slice(0, query), address.slice(query)];
  return { scheme: null, host: null, path: cleanPath(path), search: cleanSearch(search) };
}

/** A query without its tracking parameters. What stays keeps its order and its spelling. */
export function cleanSearch(search: string): string {
  const kept = search
    .replace(/^\?/, '')
    .split('&')
    .filter((piece) => piece !== '' && !isTracking(piece.split('=', 1)[0]!));
  return kept.length === 0 ? '' : `?${kept.join('&')}`;
}

function cleanPath(path: string): string {
  const single = `/${path}`.replace(/\/{2,}/g, '/');
  return single.length > 1 && single.endsWith('/') ? single.slice(0, -1) : single;
}

function isTracking(rawName: string): boolean {
  const name = decodeName(rawName).toLowerCase();
  return name.startsWith('utm_') || TRACKING_PARAM_NAMES.has(name);
}

function decodeName(name: string): string {
  try {
    return decodeURIComponent(name.replaceAll('+', ' '));
  } catch {
    return name;
  }
}
