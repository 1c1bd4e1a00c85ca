import type { Period } from '#shared/history/periods.ts';
import { all } from '../query.ts';
import type { GscStore } from './gsc-store.ts';
import { PAGES_BELOW, type PropertyScope, rangesBelow } from './property-days.ts';

/** What one search brought on a day: to some pages, worldwide, and to their whole site. */
export interface SearchDay {
  date: string;
  queryId: number;
  pagesClicks: number;
  siteClicks: number;
}

/** Further ones bring next to nothing, and each has to be looked up on each day. */
const MOST_SEARCHES = 50;

/**
 * The searches that brought most clicks to some pages, those at and below some addresses and some alone, day by day. The site
 * has what they brought to the whole property, as its totals are counted, or to the pages below its addresses in a shared one.
 */
export function getSearchesOfPages(
  store: GscStore,
  { siteUid, sourceId, filterScope }: PropertyScope,
  below: readonly string[],
  alone: readonly string[],
  { startDate, endDate }: Period,
  siteAddresses: readonly string[] | null,
): SearchDay[] {
  return all(
    store.db,
    // With a plus sign SQLite looks nothing up by it: a search leads to a few pages, and the site can have thousands.
    `WITH
       touched AS MATERIALIZED (${PAGES_BELOW}),
       own AS MATERIALIZED (
         SELECT DISTINCT page_id FROM json_each(:ownRanges) CROSS JOIN gsc_pages
         WHERE page_url BETWEEN value ->> 'first' AND value ->> 'last'
       ),
       led AS MATERIALIZED (
         SELECT date, query_id, sum(clicks) AS clicks
         FROM touched CROSS JOIN gsc_daily_query_page AS pair INDEXED BY idx_gsc_dqp_page USING (page_id)
         WHERE site_uid = :siteUid AND source_id = :sourceId AND date BETWEEN :startDate AND :endDate AND clicks > 0
         GROUP BY date, query_id
       ),
       search AS MATERIALIZED (
         SELECT query_id FROM led GROUP BY query_id ORDER BY sum(clicks) DESC LIMIT ${MOST_SEARCHES}
       ),
       day AS MATERIALIZED (
         SELECT date FROM gsc_partition_log
         WHERE source_id = :sourceId AND date BETWEEN :startDate AND :endDate AND search_type = 'web'
           AND grain = 'query' AND filter_scope = :filterScope
       )
     SELECT day.date, search.query_id AS queryId, coalesce(led.clicks, 0) AS pagesClicks, coalesce(
       CASE WHEN :ownRanges IS NULL THEN (
         SELECT clicks FROM gsc_daily_query AS total
         WHERE total.site_uid = :siteUid AND total.source_id = :sourceId AND total.date = day.date
           AND total.filter_scope = :filterScope AND total.query_id = search.query_id
       ) ELSE (
         SELECT sum(clicks) FROM gsc_daily_query_page AS pair
         WHERE pair.site_uid = :siteUid AND pair.source_id = :sourceId AND pair.date = day.date
           AND pair.filter_scope = 'unfiltered' AND pair.query_id = search.query_id
           AND +pair.page_id IN (SELECT page_id FROM own)
       ) END, 0) AS siteClicks
     FROM day CROSS JOIN search LEFT JOIN led USING (date, query_id)`,
    {
      siteUid,
      sourceId,
      filterScope,
      startDate,
      endDate,
      ranges: rangesBelow(below, alone),
      ownRanges: siteAddresses && rangesBelow(siteAddresses),
    },
  );
}
