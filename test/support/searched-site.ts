import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import type { SiteInput } from '#engine/storage/workspace/upsert-site.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { siteIn } from './workspace-store.ts';

/** The clicks of one day, in all and row by row. Each row has ten times as many impressions, and ten more. */
export interface SearchedDay {
  clicks?: number;
  /** 4 when absent */
  position?: number;
  /** By path on the site's own address. */
  pages?: Record<string, number>;
  queries?: Record<string, number>;
  /** Each with figures of its own. */
  pairs?: { query: string; path: string; clicks: number; impressions: number; position: number }[];
  truncated?: boolean;
}

interface SearchedDays {
  /** The last day, and how many there are. */
  last: string;
  count: number;
  /** Null for a day that was never collected. */
  day: (date: string) => SearchedDay | null;
}

type Stores = Pick<WorkspaceManager, 'gsc' | 'workspace'>;

/** Adds a site with final days from its Search Console property, counted for all countries. */
export function searchedSite(
  stores: Stores,
  slug: string,
  days: SearchedDays,
  more: Partial<SiteInput> = {},
): string {
  const property = `sc-domain:${slug}.example`;
  const siteUid = siteIn(stores.workspace, { slug, gsc_property: property, ...more });
  activateSource(stores.gsc, siteUid, property);
  addSearchDays(stores, siteUid, `https://${slug}.example`, days);
  return siteUid;
}

export function addSearchDays(
  { gsc }: Stores,
  siteUid: string,
  origin: string,
  { last, count, day }: SearchedDays,
): void {
  joinWrites(gsc.db, () => {
    for (const date of datesBetween(addDays(last, 1 - count), last)) {
      const found = day(date);
      if (!found) continue;
      const { clicks = 0, position, pages = {}, queries = {}, pairs = [], truncated = false } = found;
      replaceDayBundle(gsc, {
        siteUid,
        date,
        dataState: 'final',
        partitions: [
          { kind: 'page', filterScope: UNFILTERED, truncated },
          { kind: 'query', filterScope: UNFILTERED, truncated },
          { kind: 'query_page', filterScope: UNFILTERED, truncated },
        ],
        propertyAnchor: { filterScope: UNFILTERED, row: metrics(clicks, position) },
        pageAnchor: { row: metrics(clicks, position) },
        queries: {
          filterScope: UNFILTERED,
          rows: Object.entries(queries).map(([query, own]) => ({ query, ...metrics(own, position) })),
        },
        pages: {
          rows: Object.entries(pages).map(([path, own]) => ({
            page: origin + path,
            ...metrics(own, position),
          })),
        },
        queryPages: { rows: pairs.map(({ path, ...pair }) => ({ ...pair, page: origin + path })) },
      });
    }
  });
}

function metrics(clicks: number, position = 4) {
  return { clicks, impressions: 10 * clicks + 10, position };
}
