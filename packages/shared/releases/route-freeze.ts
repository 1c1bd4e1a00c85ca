import { parsePageUrl } from '../page-url.ts';

export const FREEZE_EXPLAINED =
  "A freeze holds new Work Orders for the release's pages until its read-back date (17 days after the release unless you set another), so the change can be measured before anything else touches those pages.";

/**
 * Whether a release is about particular pages. One that isn't counts for the whole site, and freezes only on request:
 * its freeze would stop all new Work Orders.
 */
export function releaseNamesPages(pages: readonly string[]): boolean {
  return pages.some((page) => (parsePageUrl(page)?.path ?? '/') !== '/');
}

/** Whether a release touched a page, by its path. */
export function releaseCoversPage(pages: readonly string[], path: string): boolean {
  if (!releaseNamesPages(pages)) return true;
  return pages.some((page) => {
    const prefix = parsePageUrl(page)?.path;
    return prefix !== undefined && (path === prefix || (prefix !== '/' && path.startsWith(`${prefix}/`)));
  });
}

/** Whether two releases touched some of the same pages. */
export function releasesOverlap(pages: readonly string[], others: readonly string[]): boolean {
  const covers = (some: readonly string[], each: readonly string[]) =>
    !releaseNamesPages(some) ||
    each.some((page) => releaseCoversPage(some, parsePageUrl(page)?.path ?? page));
  return covers(pages, others) || covers(others, pages);
}
