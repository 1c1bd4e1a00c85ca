import type { SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { plural } from '#shared/plain-number.ts';
import { sumOf } from '#shared/sum.ts';
import { Slots } from '../jobs/slots.ts';
import type { ServiceContext } from '../service-context.ts';
import type { HttpAnswer } from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { type Content, fetchSiteFile } from './fetch-site-file.ts';
import { readSitemap } from './read-sitemap.ts';

const MAX_BYTES = 10_000_000;
const MOST_SITEMAPS = 5;
/** The sitemaps that are read of those that one lists. Beyond that its pages are left uncounted. */
const MOST_LISTED = 50;
const AT_ONCE = 4;
/** After that no further one is asked for, so that a slow site doesn't keep everybody waiting. */
const LONGEST_MS = 30_000;

export interface CheckedSitemaps {
  fetched: SiteFetchRow[];
  /** The addresses that any of them lists as further sitemaps. */
  listed: ReadonlySet<string>;
  /** There are more, for which there was no time or which are too many. */
  isCut: boolean;
}

/** Fetches a site's sitemaps from where its owner or its robots.txt say, or else from their usual place. */
export async function checkSitemaps(
  service: ServiceContext,
  site: SiteRow,
  home: string,
  named: string[],
  signal: AbortSignal,
): Promise<CheckedSitemaps> {
  const timeIsUp = AbortSignal.timeout(LONGEST_MS);
  const known = site.sitemap_url ? [site.sitemap_url] : named;
  const addresses = known.map((address) => webAddress(address, home)).filter((address) => address !== null);
  if (addresses.length === 0) addresses.push(new URL('/sitemap.xml', home).href);
  const fetched: SiteFetchRow[] = [];
  const listed = new Set<string>();
  const distinct = new Set(addresses);
  for (const url of distinct) {
    if (timeIsUp.aborted || fetched.length === MOST_SITEMAPS) break;
    const request = { url, maxBytes: MAX_BYTES, signal };
    const content = async (answer: HttpAnswer) => {
      const { further = [], ...found } = await contentOf(
        service,
        answer,
        AbortSignal.any([signal, timeIsUp]),
      );
      for (const address of further) if (address !== url && address !== answer.url) listed.add(address);
      return found;
    };
    fetched.push(await fetchSiteFile(service, site, 'sitemap', request, content));
  }
  return { fetched, listed, isCut: fetched.length < distinct.size };
}

/** Where nobody named a sitemap, many sites answer with some page. */
export function sitemapsInWords({ fetched, listed, isCut }: CheckedSitemaps, isNamed: boolean): string {
  // Some robots.txt name a list of sitemaps and those on it, whose pages would count twice.
  const unlisted = fetched.filter(({ url, final_url }) => !listed.has(url) && !listed.has(final_url ?? url));
  // Others name one by its old address too.
  const sitemaps = [...new Map(unlisted.map((each) => [each.final_url ?? each.url, each])).values()];
  const found = sitemaps.filter(({ http_status, error }) => http_status === 200 && error === null);
  if (found.length === 0) {
    const answered = sitemaps.every(
      ({ http_status: status, error }) => status !== null && status < 500 && error !== 'turned_away',
    );
    return answered && !isNamed ? 'It has no sitemap.' : 'Its sitemap could not be read.';
  }
  if (isCut || found.some(({ url_count }) => url_count === null)) return 'It has a sitemap.';
  const pages = sumOf(found, ({ url_count }) => url_count!);
  return `Its sitemap lists ${plural(pages, 'page')}.`;
}

async function contentOf(
  service: ServiceContext,
  answer: HttpAnswer,
  signal: AbortSignal,
): Promise<Content & { further?: string[] }> {
  // What is cut off is neither broken nor counted.
  if (answer.isCut) return {};
  const sitemap = await readSitemap(answer.body, MAX_BYTES);
  if (!sitemap) return { error: 'not_a_sitemap' };
  if ('pages' in sitemap) return { urlCount: sitemap.pages };
  const further = sitemap.sitemaps.map((address) => webAddress(address, answer.url));
  return {
    urlCount: await countPages(service, further, signal),
    further: further.filter((address) => address !== null),
  };
}

/** Null when not every page could be counted. */
async function countPages(
  service: ServiceContext,
  sitemaps: readonly (string | null)[],
  signal: AbortSignal,
): Promise<number | null> {
  if (sitemaps.length > MOST_LISTED) return null;
  const slots = new Slots(AT_ONCE);
  const counts = await Promise.all(
    sitemaps.map((address) => slots.take(() => countListed(service, address, signal))),
  );
  return counts.reduce((total, count) => (total === null || count === null ? null : total + count), 0);
}

async function countListed(
  { http }: ServiceContext,
  url: string | null,
  signal: AbortSignal,
): Promise<number | null> {
  if (url === null) return null;
  try {
    const { status, body } = await http.request({ url, maxBytes: MAX_BYTES, tooLong: 'cut', signal });
    const listed = status === 200 ? await readSitemap(body, MAX_BYTES) : null;
    return listed && 'pages' in listed ? listed.pages : null;
  } catch (error) {
    if (error instanceof HttpFailure) return null;
    throw error;
  }
}

function webAddress(address: string, from: string): string | null {
  const url = URL.parse(address.trim(), from);
  return url && /^https?:$/.test(url.protocol) ? url.href : null;
}
