/*
 * Tests one sitemap for being gone, out of reach, unreadable or much shorter than its baseline,
 * and leaves it to judgeFile to decide what counts. Each test has the address as its subject, so
 * that the sitemaps of a site get alerts of their own.
 */
import type { AlertRow } from '#engine/storage/workspace/alerts.ts';
import type { SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import { formatInt, plural } from '#shared/plain-number.ts';
import {
  type FetchedFile,
  type FileTest,
  failureOf,
  isGone,
  isTurnedAway,
  judgeFile,
} from './fetched-files.ts';

/** Smaller sitemaps lose half of their pages by an ordinary change. */
const LEAST_PAGES = 10;
const COLLAPSED = 0.5;

/** Compares one of a site's sitemaps with the version that the owner knows. */
export function judgeSitemap(file: FetchedFile, open: readonly AlertRow[]): ReturnType<typeof judgeFile> {
  const { url, baseline } = file;
  const test = (
    kind: FileTest['kind'],
    isWrong: (fetch: SiteFetchRow) => boolean | null,
    inWords: (fetch: SiteFetchRow) => string,
  ): FileTest => ({
    kind,
    subject: url,
    severity: 'medium',
    find(fetch) {
      // Comes before the tests, so that being turned away neither raises an alert nor ends one.
      if (isTurnedAway(fetch)) return null;
      const { http_status: httpStatus, error, url_count: pages } = fetch;
      const evidence = { url, httpStatus, error, pages, pagesBefore: baseline?.url_count ?? null };
      const found = isWrong(fetch);
      // Passes on null and false as they are: null keeps an open alert undecided, false lets it
      // end.
      if (!found) return found;
      const what = inWords(fetch);
      return { headline: `${new URL(url).pathname} ${what}`, summary: `${url} ${what}.`, evidence };
    },
  });
  return judgeFile(
    file,
    [
      test('sitemap_missing', isGone, ({ http_status: status }) => `answers with HTTP ${status}`),
      test('sitemap_unreachable', isUnreachable, failureOf),
      test(
        'sitemap_invalid',
        (fetch) => (isUnreachable(fetch) ? null : fetch.error === 'not_a_sitemap'),
        () => "loads, but can't be read as a sitemap",
      ),
      test(
        'sitemap_collapsed',
        (fetch) => (fetch.url_count === null ? null : hasCollapsed(fetch, baseline)),
        ({ url_count: pages }) =>
          `lists ${plural(pages!, 'page')}, and listed ${formatInt(baseline!.url_count!)} before`,
      ),
    ],
    open,
  );
}

/**
 * Without a baseline or its count, the figure before is 0, which is below LEAST_PAGES, so nothing
 * has collapsed. Of 40 pages, 19 left are a collapse and 20 are not.
 */
export function hasCollapsed(fetch: SiteFetchRow, baseline: SiteFetchRow | null): boolean {
  const before = baseline?.url_count ?? 0;
  return before >= LEAST_PAGES && fetch.url_count !== null && fetch.url_count < COLLAPSED * before;
}

function isUnreachable({ http_status: status, error }: SiteFetchRow): boolean {
  // A fetch marked not_a_sitemap did get something, even without a status, and is left to
  // sitemap_invalid.
  if (status === null) return error !== 'not_a_sitemap';
  return status === 429 || status >= 500;
}
