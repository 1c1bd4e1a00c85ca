import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getPagesDays, getPropertyDays, type PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';
import { pageAddresses } from '../sites/page-address.ts';
import type { SearchProperty } from '../sites/search-property.ts';

/** The final days by which a release is judged: those of the pages that it names, or the property's own. */
export function releaseDays(
  gsc: GscStore,
  site: SiteRow,
  property: SearchProperty,
  pages: readonly string[],
  startDate: string,
  endDate: string,
): PropertyDay[] {
  if (!releaseNamesPages(pages)) return getPropertyDays(gsc, property, startDate, endDate);
  return getPagesDays(gsc, property, releaseAddresses(site, pages), startDate, endDate);
}

/** The addresses under which Search Console counts the pages that a release names. */
export function releaseAddresses(site: SiteRow, pages: readonly string[]): string[] {
  return pages.flatMap((page) => {
    const path = parsePageUrl(page)?.path;
    return path === undefined ? [] : pageAddresses(site, path);
  });
}
