import { getWindowPages } from '#engine/storage/warehouse/window-figures.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { Stored } from '../service-context.ts';
import { ownPages } from '../sites/own-pages.ts';
import { searchPropertyOf } from '../sites/search-property.ts';

export interface TrafficPage {
  url: string;
  /** In the last four weeks. */
  clicks: number;
}

const DAYS = 28;
const LEAST_CLICKS = 3;
const MOST = 25;

/** The pages that earn a site most of its clicks in searches, best first. */
export function trafficPages({ stores }: Stored, site: SiteRow): TrafficPage[] {
  const { gsc } = stores;
  const property = searchPropertyOf(gsc, site);
  if (!property?.dataThrough) return [];
  const { sourceId, dataThrough } = property;
  const isOwn = ownPages(stores, site);
  const pages = getWindowPages(gsc, site.site_uid, addDays(dataThrough, 1 - DAYS), dataThrough, { sourceId });
  return pages
    .filter(({ clicks, page_url }) => clicks >= LEAST_CLICKS && URL.canParse(page_url) && isOwn(page_url))
    .slice(0, MOST)
    .map(({ page_url: url, clicks }) => ({ url, clicks }));
}
