import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { pageAddresses } from '#shared/page-address.ts';
import { parsePageUrl } from '#shared/page-url.ts';

/** Of which pages a release was, and when. None named for one of the whole site. */
export interface Touched {
  pages: readonly string[];
  releaseDate: string;
}

/** The addresses under which Search Console counts the pages that a release names. */
export function releaseAddresses(site: SiteRow, pages: readonly string[]): string[] {
  return pages.flatMap((page) => {
    const path = parsePageUrl(page)?.path;
    return path === undefined ? [] : pageAddresses(site, path);
  });
}
