import { pageKey } from '#shared/page-address.ts';
import { all } from '../query.ts';
import type { GscStore } from './gsc-store.ts';
import { keptUntilChanged } from './kept-answers.ts';

/**
 * For each of some pages, given by any of its addresses, all at which Google has shown it. Search Console counts a page
 * apart at http and https, with and without "www." or a last slash, and for each mark that a campaign, a Business Profile
 * or Google's own shopping results ("?srsltid=…") add. Empty for a page that was never shown.
 */
export function shownAddresses(store: GscStore, pages: readonly string[]): readonly string[][] {
  // All are kept as one answer: a report asks for the same few pages again and again.
  const known = keptUntilChanged(store, 'shown addresses', () => new Map<string, string[]>());
  const unread = pages.filter((page) => !known.has(pageKey(page)));
  if (unread.length > 0) {
    const found = all<{ page_url: string }>(
      store.db,
      `SELECT page_url FROM json_each(:ranges) CROSS JOIN gsc_pages
       WHERE page_url BETWEEN value ->> 'first' AND value ->> 'last'`,
      // A key has the usual spelling, which Google may know as well as the given one.
      { ranges: JSON.stringify(rangesAround([...unread, ...unread.map(pageKey)])) },
    ).map(({ page_url }) => page_url);
    const byKey = Map.groupBy(found, pageKey);
    for (const page of unread) known.set(pageKey(page), byKey.get(pageKey(page)) ?? []);
  }
  return pages.map((page) => known.get(pageKey(page))!);
}

/**
 * Where addresses of the same path stand among all in their order, whatever follows it: each range once for all pages. Links
 * that a site puts together often have two slashes after its domain.
 */
function rangesAround(pages: readonly string[]): { first: string; last: string }[] {
  const paths = pages.map((page) => page.replace(/^https?:\/\/(www\.)?|\/*([?#].*)?$/gis, ''));
  const doubled = paths.map((path) => path.replace(/\/+/, '//'));
  return [...new Set([...paths, ...doubled])].flatMap((path) =>
    ['https://', 'https://www.', 'http://', 'http://www.'].flatMap((origin) =>
      [origin + path, `${origin}${path}/`].flatMap((address) => [
        { first: address, last: address },
        ...['?', '#'].map((next) => ({ first: address + next, last: `${address}${next}\u{10ffff}` })),
      ]),
    ),
  );
}
