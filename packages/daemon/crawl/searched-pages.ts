import { getCoverage } from '#engine/storage/warehouse/coverage.ts';
import { getWindowPages, type WindowPage } from '#engine/storage/warehouse/window-figures.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import { pageKey, pathOnSite } from '#shared/page-address.ts';
import { requireSite } from '../sites/require-site.ts';
import { searchPropertyOf } from '../sites/search-property.ts';
import { readRows, type UnreadRows } from '../sources/google/search-rows.ts';
import type { TaskStores } from '../store-work/task-stores.ts';

/** A page that people found in searches. */
export interface SearchedPage {
  path: string;
  clicks: number;
  impressions: number;
}

export interface SearchedPages {
  /** Those that people search for now, the most shown first. */
  lately: SearchedPage[];
  /** Paths that are worth a look though nothing may link to them: of these pages, and of others that had clicks. */
  paths: string[];
  /** By the page's key. */
  clicksInYear: ReadonlyMap<string, number>;
  /** There are figures of the whole year, so that no other page had a click. */
  isWholeYear: boolean;
}

export const SEARCHED_DAYS = 56;
export const YEAR_DAYS = 365;
const MOST_PAGES = 500;

export interface SearchedPagesRequest {
  siteUid: string;
  /** The pages of a whole year as Google lists them. Without them, what is stored has to do. */
  ofYear: UnreadRows | null;
}

export function searchedPages(
  { gsc, workspace }: TaskStores,
  { siteUid, ofYear }: SearchedPagesRequest,
): SearchedPages {
  const site = requireSite(workspace, { siteUid });
  const property = searchPropertyOf(gsc, site);
  if (!property?.dataThrough) return { lately: [], paths: [], clicksInYear: new Map(), isWholeYear: false };
  const { sourceId, filterScope, dataThrough } = property;
  const storedSince = (startDate: string) =>
    getWindowPages(gsc, siteUid, startDate, dataThrough, { sourceId });
  const lately = samePages(site, storedSince(addDays(dataThrough, 1 - SEARCHED_DAYS))).slice(0, MOST_PAGES);
  const yearAgo = addDays(dataThrough, 1 - YEAR_DAYS);
  const listed = ofYear && [...readRows(ofYear)].map(({ keys, ...row }) => ({ ...row, page_url: keys[0]! }));
  const clicked = samePages(site, listed ?? storedSince(yearAgo)).filter(({ clicks }) => clicks > 0);
  const { origin } = new URL(site.url);
  const { coveredFrom } = getCoverage(gsc, sourceId, filterScope);
  return {
    lately,
    paths: [...new Set([...lately, ...clicked].map(({ path }) => path))].slice(0, MOST_PAGES),
    clicksInYear: new Map(clicked.map(({ path, clicks }) => [pageKey(origin + path), clicks])),
    isWholeYear: ofYear !== null || (coveredFrom !== null && coveredFrom <= yearAgo),
  };
}

/** Search Console counts a page apart under each spelling of its address. The most shown comes first. */
function samePages(site: SiteRow, rows: readonly Omit<WindowPage, 'page_id'>[]): SearchedPage[] {
  const pages = new Map<string, SearchedPage>();
  for (const { page_url, clicks, impressions } of rows) {
    const path = pathOnSite(site, page_url.replace(/#.*/s, ''));
    if (path === null) continue;
    const page = pages.getOrInsertComputed(pageKey(page_url), () => ({ path, clicks: 0, impressions: 0 }));
    page.clicks += clicks;
    page.impressions += impressions;
  }
  return [...pages.values()].sort((a, b) => b.impressions - a.impressions);
}
