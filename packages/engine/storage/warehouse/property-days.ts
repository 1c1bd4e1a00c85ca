import { all, get } from '../query.ts';
import { DAYS_WITHOUT_PAGES, DAYS_WITHOUT_SEARCHES, FIRST_SHOWN_DAY, SHOWN_FROM } from './coverage.ts';
import type { GscStore } from './gsc-store.ts';
import { type MetricRow, UNFILTERED } from './partition-rules.ts';

/** Whose figures to read: of which property, and under which country filter. */
export interface PropertyScope {
  siteUid: string;
  sourceId: number;
  filterScope: string;
}

export type PropertyDay = MetricRow & { date: string };

const FINAL_DAYS = `
  log.source_id = :sourceId AND log.date BETWEEN :startDate AND :endDate AND log.search_type = 'web'
  AND log.filter_scope = :filterScope AND log.final_at_fetch = 1`;

export const PAGES_BELOW = `
  SELECT DISTINCT page_id FROM json_each(:ranges) CROSS JOIN gsc_pages
  WHERE page_url BETWEEN value ->> 'first' AND value ->> 'last'`;

/** From so many pages on, all of a day are read rather than each looked up: of 100,000 that takes a fortieth of the time. */
const MANY_PAGES = 200;

/** The days whose property total was final when fetched. One on which Search Console counted nothing has zeros. */
export function getPropertyDays(
  store: GscStore,
  { siteUid, sourceId, filterScope }: PropertyScope,
  startDate: string,
  endDate: string,
): PropertyDay[] {
  return all(
    store.db,
    `SELECT log.date, coalesce(clicks, 0) AS clicks, coalesce(impressions, 0) AS impressions,
       coalesce(position, 0) AS position
     FROM gsc_partition_log AS log LEFT JOIN gsc_daily_site AS total
       ON total.site_uid = :siteUid AND total.source_id = log.source_id AND total.date = log.date
       AND total.filter_scope = log.filter_scope AND total.anchor_kind = 'property'
     WHERE ${FINAL_DAYS} AND log.grain = 'property_anchor'
     ORDER BY log.date`,
    { siteUid, sourceId, filterScope, startDate, endDate },
  );
}

/** The same days, from the first on which Google showed the property. */
export function getShownDays(
  store: GscStore,
  property: PropertyScope,
  startDate: string,
  endDate: string,
): PropertyDay[] {
  return sinceShown(store, property, getPropertyDays(store, property, startDate, endDate));
}

export function sinceShown(
  store: GscStore,
  property: PropertyScope,
  days: readonly PropertyDay[],
): PropertyDay[] {
  const first = getFirstShownDay(store, property) ?? '';
  return days.filter(({ date }) => date >= first);
}

/** The first day on which Google showed the property, or some of its pages. */
export function getFirstShownDay(
  store: GscStore,
  { siteUid, sourceId, filterScope }: PropertyScope,
  addresses?: readonly string[],
): string | null {
  const found = addresses
    ? get<{ date: string }>(
        store.db,
        `SELECT date FROM gsc_daily_page
         WHERE site_uid = :siteUid AND source_id = :sourceId AND impressions > 0 AND page_id IN (${PAGES_BELOW})
         ORDER BY date LIMIT 1`,
        { siteUid, sourceId, ranges: rangesBelow(addresses) },
      )
    : get<{ date: string }>(store.db, FIRST_SHOWN_DAY, { sourceId, filterScope });
  return found?.date ?? null;
}

/**
 * The same days for some pages together, worldwide: those at the given addresses and all below them, and some without what
 * is below. Leaves out the days whose pages Google has yet to list.
 */
export function getPagesDays(
  store: GscStore,
  { siteUid, sourceId }: PropertyScope,
  addresses: readonly string[],
  startDate: string,
  endDate: string,
  alone: readonly string[] = [],
): PropertyDay[] {
  const ranges = rangesBelow(addresses, alone);
  const { count } = get<{ count: number }>(
    store.db,
    `SELECT count(*) AS count FROM (${PAGES_BELOW} LIMIT ${MANY_PAGES})`,
    { ranges },
  )!;
  // With a plus sign SQLite looks nothing up by it.
  const pageId = count < MANY_PAGES ? 'page.page_id' : '+page.page_id';
  return all(
    store.db,
    `WITH touched AS MATERIALIZED (${PAGES_BELOW})
     SELECT log.date, coalesce(sum(clicks), 0) AS clicks, coalesce(sum(impressions), 0) AS impressions,
       coalesce(sum(position * impressions) / nullif(sum(impressions), 0), 0) AS position
     FROM gsc_partition_log AS log LEFT JOIN gsc_daily_page AS page
       ON page.site_uid = :siteUid AND page.source_id = log.source_id AND page.date = log.date
       AND page.filter_scope = log.filter_scope AND ${pageId} IN (SELECT page_id FROM touched)
     WHERE ${FINAL_DAYS} AND log.grain = 'page' AND log.date NOT IN (${DAYS_WITHOUT_PAGES})
     GROUP BY log.date`,
    { siteUid, sourceId, filterScope: UNFILTERED, startDate, endDate, ranges },
  );
}

/** The pages at some addresses and all below them, or every other page. */
export type SomePages = { at: readonly string[] } | { besides: readonly string[] };

/** Whether any of some pages was clicked. */
export function wereClicked(
  store: GscStore,
  { siteUid, sourceId }: PropertyScope,
  pages: SomePages,
  startDate: string,
  endDate: string,
): boolean {
  const [among, addresses] = 'at' in pages ? ['IN', pages.at] : ['NOT IN', pages.besides];
  const clicked = get(
    store.db,
    `SELECT 1 FROM gsc_daily_page
     WHERE site_uid = :siteUid AND source_id = :sourceId AND date BETWEEN :startDate AND :endDate AND clicks > 0
       AND page_id ${among} (${PAGES_BELOW})
     LIMIT 1`,
    { siteUid, sourceId, startDate, endDate, ranges: rangesBelow(addresses) },
  );
  return clicked !== null;
}

export type ClickedDay = Pick<PropertyDay, 'date' | 'clicks'>;

/**
 * The days until a given one on which some pages were clicked, oldest first: for each group of addresses those of all pages
 * there and below. One look serves all groups, as a property can have hundreds of addresses.
 */
export function getClickedDays(
  store: GscStore,
  { siteUid, sourceId }: PropertyScope,
  groups: readonly (readonly string[])[],
  endDate: string,
): ClickedDay[][] {
  const days = all<ClickedDay & { place: number }>(
    store.db,
    `WITH touched AS MATERIALIZED (
       SELECT DISTINCT place.key AS place, page_id
       FROM json_each(:groups) AS place CROSS JOIN json_each(place.value) AS below CROSS JOIN gsc_pages
       WHERE page_url BETWEEN below.value ->> 'first' AND below.value ->> 'last'
     )
     SELECT place, date, sum(clicks) AS clicks FROM gsc_daily_page CROSS JOIN touched USING (page_id)
     WHERE site_uid = :siteUid AND source_id = :sourceId AND date <= :endDate AND clicks > 0
     GROUP BY place, date ORDER BY date`,
    { siteUid, sourceId, endDate, groups: `[${groups.map((addresses) => rangesBelow(addresses)).join()}]` },
  );
  const byPlace = Map.groupBy(days, ({ place }) => place);
  return groups.map((_, place) => byPlace.get(place) ?? []);
}

/** Where some addresses and what is below them, and some others alone, stand among all addresses in their order. */
export function rangesBelow(addresses: readonly string[], alone: readonly string[] = []): string {
  const ranges = addresses.flatMap((address) => {
    const below = address.endsWith('/') ? ['?', '#'] : ['/', '?', '#'];
    return [
      { first: address, last: address },
      ...below.map((next) => ({ first: address + next, last: `${address}${next}\u{10ffff}` })),
    ];
  });
  return JSON.stringify([...ranges, ...alone.map((address) => ({ first: address, last: address }))]);
}

/**
 * By date, the clicks of the listed queries that the ruleset doesn't take for searches for the brand. Without the days
 * whose searches Google left out, and those before it first showed the property.
 */
export function getNonBrandClicks(
  store: GscStore,
  { siteUid, sourceId, filterScope }: PropertyScope,
  rulesetHash: string,
  startDate: string,
  endDate: string,
): Map<string, number> {
  const rows = all<{ date: string; clicks: number }>(
    store.db,
    // Most queries got no click, and passing over them first halves the time.
    `SELECT log.date, coalesce(sum(query.clicks), 0) AS clicks
     FROM gsc_partition_log AS log LEFT JOIN gsc_daily_query AS query
       ON query.site_uid = :siteUid AND query.source_id = log.source_id AND query.date = log.date
       AND query.filter_scope = log.filter_scope AND query.clicks > 0 AND query.query_id NOT IN (
         SELECT query_id FROM gsc_query_classifications
         WHERE site_uid = :siteUid AND ruleset_hash = :rulesetHash AND is_brand = 1
       )
     WHERE ${FINAL_DAYS} AND log.grain = 'query' AND log.date >= ${SHOWN_FROM} AND log.date NOT IN (
       ${DAYS_WITHOUT_SEARCHES} AND log.filter_scope = :filterScope
     )
     GROUP BY log.date`,
    { siteUid, sourceId, filterScope, rulesetHash, startDate, endDate },
  );
  return new Map(rows.map(({ date, clicks }) => [date, clicks]));
}
