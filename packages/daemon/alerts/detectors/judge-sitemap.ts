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
    summary: (fetch: SiteFetchRow) => string,
  ): FileTest => ({
    kind,
    subject: url,
    severity: 'medium',
    find(fetch) {
      if (isTurnedAway(fetch)) return null;
      const { http_status: httpStatus, error, url_count: pages } = fetch;
      const evidence = { url, httpStatus, error, pages, pagesBefore: baseline?.url_count ?? null };
      return isWrong(fetch) && { summary: summary(fetch), evidence };
    },
  });
  return judgeFile(
    file,
    [
      test('sitemap_missing', isGone, ({ http_status: status }) => `${url} answers with HTTP ${status}.`),
      test('sitemap_unreachable', isUnreachable, (fetch) => `${url} ${failureOf(fetch)}.`),
      test(
        'sitemap_invalid',
        (fetch) => (isUnreachable(fetch) ? null : fetch.error === 'not_a_sitemap'),
        () => `${url} loads, but it can't be read as a sitemap.`,
      ),
      test(
        'sitemap_collapsed',
        (fetch) => (fetch.url_count === null ? null : hasCollapsed(fetch, baseline)),
        ({ url_count: pages }) =>
          `${url} lists ${plural(pages!, 'page')}. It listed ${formatInt(baseline!.url_count!)} before.`,
      ),
    ],
    open,
  );
}

export function hasCollapsed(fetch: SiteFetchRow, baseline: SiteFetchRow | null): boolean {
  const before = baseline?.url_count ?? 0;
  return before >= LEAST_PAGES && fetch.url_count !== null && fetch.url_count < COLLAPSED * before;
}

function isUnreachable({ http_status: status, error }: SiteFetchRow): boolean {
  if (status === null) return error !== 'not_a_sitemap';
  return status === 429 || status >= 500;
}
