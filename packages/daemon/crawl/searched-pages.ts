import { getWindowPages } from '#engine/storage/warehouse/window-figures.ts';
import { periodEnding } from '#shared/history/periods.ts';
import { pathOnSite } from '../sites/page-address.ts';
import { requireSite } from '../sites/require-site.ts';
import { searchPropertyOf } from '../sites/search-property.ts';
import type { TaskStores } from '../store-work/task-stores.ts';

/** A page that people found in searches lately. */
export interface SearchedPage {
  path: string;
  clicks: number;
  impressions: number;
}

export const SEARCHED_DAYS = 56;
const MOST_PAGES = 500;

/** The pages of a site that people search for, the most shown first. */
export function searchedPages({ gsc, workspace }: TaskStores, siteUid: string): SearchedPage[] {
  const site = requireSite(workspace, { siteUid });
  const property = searchPropertyOf(gsc, site);
  if (!property?.dataThrough) return [];
  const { startDate, endDate } = periodEnding(property.dataThrough, SEARCHED_DAYS);
  const { sourceId } = property;
  const pages = new Map<string, SearchedPage>();
  for (const { page_url, clicks, impressions } of getWindowPages(gsc, siteUid, startDate, endDate, {
    sourceId,
  })) {
    // Search Console counts a page apart under each spelling of its host.
    const path = pathOnSite(site, page_url.replace(/#.*/s, ''));
    if (path === null) continue;
    const page = pages.getOrInsertComputed(path, () => ({ path, clicks: 0, impressions: 0 }));
    page.clicks += clicks;
    page.impressions += impressions;
  }
  return [...pages.values()].sort((a, b) => b.impressions - a.impressions).slice(0, MOST_PAGES);
}
