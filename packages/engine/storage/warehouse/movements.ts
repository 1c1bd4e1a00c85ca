import { addDays, datesBetween } from '#shared/calendar-day.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import type { Optional } from '#shared/optional.ts';
import { all } from '../query.ts';
import type { GscStore } from './gsc-store.ts';
import { UNFILTERED } from './partition-rules.ts';
import type { PropertyScope } from './property-days.ts';
import { FIGURES, type SearchItem } from './search-item.ts';
import { readSourceId } from './sources.ts';

/**
 * The sums of a query or page in two windows. A weighted position is the sum of position times impressions. The
 * caller has made sure that both windows were collected whole; even so, a missing row is no 0, and what lacks
 * rows in either window has no measurable change.
 */
export interface MovementRow {
  key: string;
  previous_clicks: number;
  previous_impressions: number;
  previous_weighted_position: number;
  current_clicks: number;
  current_impressions: number;
  current_weighted_position: number;
}

export type PageQueryLoss = MovementRow & { page_url: string; query_id: number };

/** The previous window ends the day before the current one starts. */
export interface TwoWindows {
  startDate: string;
  currentStartDate: string;
  endDate: string;
}

export type SearchMovementOptions = TwoWindows & { filterScope: string; limit: number } & Optional<{
    /** The last day of the previous window, where that ends before the usual day. */
    previousEndDate: string;
  }>;

/** Where a query or page has no rows in a window, `sum` gives null and `total` 0. */
const windowSums = (sum: 'sum' | 'total') => `
  ${sum}(clicks) FILTER (WHERE date < :currentStartDate) AS previous_clicks,
  ${sum}(impressions) FILTER (WHERE date < :currentStartDate) AS previous_impressions,
  ${sum}(position * impressions) FILTER (WHERE date < :currentStartDate) AS previous_weighted_position,
  ${sum}(clicks) FILTER (WHERE date >= :currentStartDate) AS current_clicks,
  ${sum}(impressions) FILTER (WHERE date >= :currentStartDate) AS current_impressions,
  ${sum}(position * impressions) FILTER (WHERE date >= :currentStartDate) AS current_weighted_position`;

const TWO_WINDOW_SUMS = windowSums('sum');

const MOVEMENT_COLUMNS = `
  previous_clicks, previous_impressions, previous_weighted_position,
  current_clicks, current_impressions, current_weighted_position`;

/** The largest gains and the largest losses of clicks, at most `limit` of each, largest change first. */
export function getSearchMovements(
  store: GscStore,
  siteUid: string,
  grain: SearchItem,
  options: SearchMovementOptions,
): MovementRow[] {
  const sourceId = readSourceId(store, siteUid);
  if (sourceId === null) return [];
  const { startDate, currentStartDate, endDate, filterScope, limit } = options;
  const previousEndDate = options.previousEndDate ?? addDays(currentStartDate, -1);
  const days = [...datesBetween(startDate, previousEndDate), ...datesBetween(currentStartDate, endDate)];
  const { figures, id, labels, label } = FIGURES[grain];
  // Clicks alone decide what to keep. The other sums are then looked up day by day for the few rows that stay,
  // which takes half the time of summing everything for every query.
  return all(
    store.db,
    `WITH
       previous AS (
         SELECT ${id}, sum(clicks) AS clicks FROM ${figures}
         WHERE site_uid = :siteUid AND source_id = :sourceId AND date BETWEEN :startDate AND :previousEndDate
           AND filter_scope = :filterScope
         GROUP BY ${id}
       ),
       current AS (
         SELECT ${id}, sum(clicks) AS clicks FROM ${figures}
         WHERE site_uid = :siteUid AND source_id = :sourceId AND date BETWEEN :currentStartDate AND :endDate
           AND filter_scope = :filterScope
         GROUP BY ${id}
       ),
       movement AS MATERIALIZED (
         SELECT ${id}, current.clicks - previous.clicks AS change FROM previous JOIN current USING (${id})
       ),
       kept AS (
         SELECT * FROM (SELECT * FROM movement WHERE change > 0 ORDER BY change DESC, ${id} LIMIT :limit)
         UNION ALL
         SELECT * FROM (SELECT * FROM movement WHERE change < 0 ORDER BY change, ${id} LIMIT :limit)
       )
     SELECT ${label} AS key, ${TWO_WINDOW_SUMS}
     FROM kept
     CROSS JOIN json_each(:days) AS day
     CROSS JOIN ${figures} AS figures
       ON site_uid = :siteUid AND source_id = :sourceId AND date = day.value AND filter_scope = :filterScope
       AND figures.${id} = kept.${id}
     JOIN ${labels} USING (${id})
     GROUP BY kept.${id}
     ORDER BY abs(change) DESC, kept.${id}`,
    {
      siteUid,
      sourceId,
      startDate,
      previousEndDate,
      currentStartDate,
      endDate,
      filterScope,
      limit,
      days: JSON.stringify(days),
    },
  );
}

/**
 * The searches that brought most clicks in both windows together, largest first. Those of the earlier one alone would be
 * the ones that happened to bring many in it, and would bring fewer in the later one by themselves. One that Google lists
 * in one window only counts as 0 in the other, or those that were lost whole would be left out.
 */
export function getClickedSearches(
  store: GscStore,
  { siteUid, sourceId, filterScope }: PropertyScope,
  { startDate, currentStartDate, endDate }: TwoWindows,
  limit: number,
): MovementRow[] {
  return all(
    store.db,
    `WITH clicked AS MATERIALIZED (
       SELECT query_id FROM gsc_daily_query
       WHERE site_uid = :siteUid AND source_id = :sourceId AND filter_scope = :filterScope
         AND date BETWEEN :startDate AND :endDate
       GROUP BY query_id HAVING sum(clicks) > 0
       ORDER BY sum(clicks) DESC, query_id LIMIT :limit
     )
     SELECT query_text AS key, ${windowSums('total')}
     FROM clicked
     CROSS JOIN json_each(:days) AS day
     CROSS JOIN gsc_daily_query AS figures
       ON site_uid = :siteUid AND source_id = :sourceId AND date = day.value AND filter_scope = :filterScope
       AND figures.query_id = clicked.query_id
     JOIN gsc_queries USING (query_id)
     GROUP BY clicked.query_id
     ORDER BY previous_clicks + current_clicks DESC, clicked.query_id`,
    {
      siteUid,
      sourceId,
      filterScope,
      startDate,
      currentStartDate,
      endDate,
      limit,
      days: JSON.stringify(datesBetween(startDate, endDate)),
    },
  );
}

/** An address whose clicks changed, also where Google showed it in one window only. */
export interface AddressChange {
  address: string;
  clicksChange: number;
}

/**
 * All of them, in the order in which Google first showed them, which keeps the main pages before others that changed as much.
 * A page can have many: one that moved gains at its new address what it lost at the old one. The thousands that Google makes
 * of a shop's page by marking it anew ("?srsltid=…") are added up here, which is far faster.
 */
export function getAddressChanges(
  store: GscStore,
  { siteUid, sourceId }: Pick<PropertyScope, 'siteUid' | 'sourceId'>,
  { previous, current }: TwoPeriods,
): AddressChange[] {
  const clicksIn = (period: string, clicks: string) => `
    SELECT page_id, ${clicks} AS change FROM gsc_daily_page
    WHERE site_uid = :siteUid AND source_id = :sourceId AND filter_scope = '${UNFILTERED}'
      AND date BETWEEN :${period}Start AND :${period}End AND clicks > 0`;
  return all(
    store.db,
    `SELECT
       iif(page_url LIKE '%&%', page_url, substr(page_url, 1, instr(page_url || '?srsltid=', '?srsltid=') - 1)) AS address,
       sum(change) AS clicksChange
     FROM (
       SELECT page_id, sum(change) AS change
       FROM (${clicksIn('previous', '-clicks')} UNION ALL ${clicksIn('current', 'clicks')})
       GROUP BY page_id
     ) JOIN gsc_pages USING (page_id)
     WHERE change <> 0
     GROUP BY address
     ORDER BY min(page_id)`,
    {
      siteUid,
      sourceId,
      previousStart: previous.startDate,
      previousEnd: previous.endDate,
      currentStart: current.startDate,
      currentEnd: current.endDate,
    },
  );
}

/**
 * How the given pages moved, each that has rows in both windows. The service takes `getWatchedSearchRows`, and adds up
 * the addresses of a page.
 */
export function getExactPageMovements(
  store: GscStore,
  siteUid: string,
  pageUrls: string[],
  { startDate, currentStartDate, endDate }: TwoWindows,
): MovementRow[] {
  const sourceId = pageUrls.length === 0 ? null : readSourceId(store, siteUid);
  if (sourceId === null) return [];
  return all(
    store.db,
    `WITH movement AS (
       SELECT page_id, ${TWO_WINDOW_SUMS} FROM gsc_daily_page
       WHERE site_uid = :siteUid AND source_id = :sourceId AND date BETWEEN :startDate AND :endDate
         AND page_id IN (
           SELECT page_id FROM gsc_pages WHERE page_url IN (SELECT value FROM json_each(:pageUrls))
         )
       GROUP BY page_id
     )
     SELECT page_url AS key, ${MOVEMENT_COLUMNS}
     FROM movement JOIN gsc_pages USING (page_id)
     WHERE previous_clicks IS NOT NULL AND current_clicks IS NOT NULL`,
    { siteUid, sourceId, pageUrls: JSON.stringify(pageUrls), startDate, currentStartDate, endDate },
  );
}

/** The same for one page. */
export function getExactPageMovement(
  store: GscStore,
  siteUid: string,
  pageUrl: string,
  windows: TwoWindows,
): MovementRow | null {
  return getExactPageMovements(store, siteUid, [pageUrl], windows)[0] ?? null;
}

/**
 * For each of the pages, the three queries that lost it most clicks. One with several addresses is given as all of them,
 * and goes by the first.
 */
export function getPageQueryLosses(
  store: GscStore,
  siteUid: string,
  pageUrls: readonly (string | readonly string[])[],
  { startDate, currentStartDate, endDate }: TwoWindows,
): PageQueryLoss[] {
  const sourceId = pageUrls.length === 0 ? null : readSourceId(store, siteUid);
  if (sourceId === null) return [];
  return all(
    store.db,
    `WITH
       address AS MATERIALIZED (
         SELECT DISTINCT page.page_id, address.page_id AS address_id
         FROM json_each(:pages) AS named JOIN json_each(named.value) AS each
           JOIN gsc_pages AS page ON page.page_url = named.value ->> 0
           JOIN gsc_pages AS address ON address.page_url = each.value
       ),
       movement AS (
         SELECT address.page_id, query_id, ${TWO_WINDOW_SUMS}
         FROM address CROSS JOIN gsc_daily_query_page AS pair INDEXED BY idx_gsc_dqp_page
           ON pair.page_id = address_id
         WHERE site_uid = :siteUid AND source_id = :sourceId AND date BETWEEN :startDate AND :endDate
         GROUP BY address.page_id, query_id
       ),
       loss AS (
         SELECT *, row_number() OVER (
           PARTITION BY page_id ORDER BY current_clicks - previous_clicks, query_id
         ) AS rank
         FROM movement WHERE current_clicks < previous_clicks
       )
     SELECT page_url, query_text AS key, query_id, ${MOVEMENT_COLUMNS}
     FROM loss JOIN gsc_pages USING (page_id) JOIN gsc_queries USING (query_id)
     WHERE rank <= 3
     ORDER BY page_id, rank`,
    {
      siteUid,
      sourceId,
      pages: JSON.stringify(pageUrls.map((page) => [page].flat())),
      startDate,
      currentStartDate,
      endDate,
    },
  );
}
