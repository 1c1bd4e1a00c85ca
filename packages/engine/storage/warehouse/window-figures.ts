import type { Optional } from '#shared/optional.ts';
import { all, flag } from '../query.ts';
import type { GscStore } from './gsc-store.ts';
import { type MetricRow, UNFILTERED } from './partition-rules.ts';
import type { PropertyScope } from './property-days.ts';
import { FIGURES, type SearchItem } from './search-item.ts';
import { readSourceId } from './sources.ts';

type Source = Optional<{ sourceId: number }>;

export type WindowQuery = MetricRow & { query_id: number; query_text: string };
export type WindowPage = MetricRow & { page_id: number; page_url: string };
export type WindowQueryPage = WindowQuery & WindowPage;
export type WindowPair = Omit<WindowQueryPage, 'query_text' | 'page_url'> & {
  /** The last day on which the page was shown. */
  last_date: string;
};

export interface WatchedSearchRow {
  key: string;
  /** Days with a row; what Search Console withheld is absent, not 0. */
  observedDays: number;
  clicks: number;
  impressions: number;
  position: number | null;
}

/** Positions weigh by their impressions; where there were none, each day weighs the same. */
const WINDOW_SUMS = `
  sum(clicks) AS clicks,
  sum(impressions) AS impressions,
  coalesce(sum(position * impressions) / nullif(sum(impressions), 0), avg(position)) AS position`;

const IN_WINDOW = `
  site_uid = :siteUid AND source_id = :sourceId AND date BETWEEN :startDate AND :endDate
  AND filter_scope = :filterScope`;

/**
 * The window's queries; with `finalOnly`, from days whose query rows were collected final and whole. The service
 * compares two windows with `getSearchMovements`, and goes through one with `windowPairs`.
 */
export function getWindowQueries(
  store: GscStore,
  siteUid: string,
  startDate: string,
  endDate: string,
  filterScope: string = UNFILTERED,
  options: Source & Optional<{ finalOnly: boolean }> = {},
): WindowQuery[] {
  const sourceId = readSourceId(store, siteUid, options.sourceId);
  if (sourceId === null) return [];
  return all(
    store.db,
    `SELECT query_id, query_text, clicks, impressions, position
     FROM (
       SELECT query_id, ${WINDOW_SUMS} FROM gsc_daily_query
       WHERE ${IN_WINDOW} AND (NOT :finalOnly OR date IN (
         SELECT date FROM gsc_partition_log
         WHERE source_id = :sourceId AND date BETWEEN :startDate AND :endDate AND search_type = 'web'
           AND filter_scope = :filterScope AND grain = 'query' AND final_at_fetch = 1 AND truncated = 0
       ))
       GROUP BY query_id
     ) JOIN gsc_queries USING (query_id)
     ORDER BY clicks DESC, impressions DESC`,
    { siteUid, sourceId, startDate, endDate, filterScope, finalOnly: flag(options.finalOnly ?? false) },
  );
}

export function getWindowPages(
  store: GscStore,
  siteUid: string,
  startDate: string,
  endDate: string,
  options: Source = {},
): WindowPage[] {
  const sourceId = readSourceId(store, siteUid, options.sourceId);
  if (sourceId === null) return [];
  return all(
    store.db,
    `SELECT page_id, page_url, clicks, impressions, position
     FROM (SELECT page_id, ${WINDOW_SUMS} FROM gsc_daily_page WHERE ${IN_WINDOW} GROUP BY page_id)
     JOIN gsc_pages USING (page_id)
     ORDER BY clicks DESC, impressions DESC`,
    { siteUid, sourceId, startDate, endDate, filterScope: UNFILTERED },
  );
}

/** The service takes `windowPairs`. */
export function getWindowQueryPages(
  store: GscStore,
  siteUid: string,
  startDate: string,
  endDate: string,
  options: Source = {},
): WindowQueryPage[] {
  const sourceId = readSourceId(store, siteUid, options.sourceId);
  if (sourceId === null) return [];
  return all(
    store.db,
    `SELECT query_id, query_text, page_id, page_url, clicks, impressions, position
     FROM (
       SELECT query_id, page_id, ${WINDOW_SUMS} FROM gsc_daily_query_page
       WHERE ${IN_WINDOW} GROUP BY query_id, page_id
     ) JOIN gsc_queries USING (query_id) JOIN gsc_pages USING (page_id)
     ORDER BY impressions DESC, clicks DESC`,
    { siteUid, sourceId, startDate, endDate, filterScope: UNFILTERED },
  );
}

/** The same one by one, query by query and without texts: a large site's would fill the memory. */
export function windowPairs(
  store: GscStore,
  siteUid: string,
  sourceId: number,
  startDate: string,
  endDate: string,
): Iterable<WindowPair> {
  const rows = store.db
    .prepare(
      `SELECT query_id, page_id, max(date) AS last_date, ${WINDOW_SUMS} FROM gsc_daily_query_page
       WHERE ${IN_WINDOW} GROUP BY query_id, page_id`,
    )
    .iterate({ siteUid, sourceId, startDate, endDate, filterScope: UNFILTERED });
  return rows as unknown as Iterable<WindowPair>;
}

/**
 * How often the site was shown for some queries, however many of its pages at once. Only of the days that `windowPairs`
 * has as well, since Google lists the pages of the last ones later.
 */
export function queryImpressions(
  store: GscStore,
  property: PropertyScope,
  queryIds: readonly number[],
  startDate: string,
  endDate: string,
): Map<number, number> {
  const { siteUid, sourceId, filterScope } = property;
  const rows = all<{ query_id: number; impressions: number }>(
    store.db,
    `SELECT query_id, sum(impressions) AS impressions FROM gsc_daily_query
     WHERE ${IN_WINDOW} AND query_id IN (SELECT value FROM json_each(:queryIds)) AND date IN (
       SELECT date FROM gsc_partition_log
       WHERE source_id = :sourceId AND date BETWEEN :startDate AND :endDate AND search_type = 'web'
         AND filter_scope = '${UNFILTERED}' AND grain = 'query_page' AND row_count > 0
     )
     GROUP BY query_id`,
    { siteUid, sourceId, startDate, endDate, filterScope, queryIds: JSON.stringify(queryIds) },
  );
  return new Map(rows.map(({ query_id, impressions }) => [query_id, impressions]));
}

/** The figures of a few watched queries or pages, of a source that the caller has settled. */
export function getWatchedSearchRows(
  store: GscStore,
  siteUid: string,
  sourceId: number,
  grain: SearchItem,
  keys: string[],
  startDate: string,
  endDate: string,
  filterScope: string,
): WatchedSearchRow[] {
  if (keys.length === 0) return [];
  const { figures, id, labels, label } = FIGURES[grain];
  return all(
    store.db,
    `WITH watched AS MATERIALIZED (
       SELECT ${id}, ${label} FROM ${labels} WHERE ${label} IN (SELECT value FROM json_each(:keys))
     )
     SELECT
       ${label} AS key,
       count(DISTINCT date) AS observedDays,
       sum(clicks) AS clicks,
       sum(impressions) AS impressions,
       sum(position * impressions) / nullif(sum(impressions), 0) AS position
     FROM ${figures} JOIN watched USING (${id})
     WHERE ${IN_WINDOW}
     GROUP BY ${id}`,
    { siteUid, sourceId, keys: JSON.stringify(keys), startDate, endDate, filterScope },
  );
}

/**
 * For each query, the pages it showed on, strongest first. Rows come one by one, so that the caller can stop once
 * it has enough different pages. Each call has a statement of its own: two may be read at the same time.
 */
export function queryUrlsByImpressions(
  store: GscStore,
  siteUid: string,
  queryIds: number[],
  startDate: string,
  endDate: string,
): Iterable<WindowQueryPage> {
  const sourceId = queryIds.length === 0 ? null : readSourceId(store, siteUid);
  if (sourceId === null) return [];
  const rows = store.db
    .prepare(
      `SELECT query_id, query_text, page_id, page_url, clicks, impressions, position
       FROM (
         SELECT query_id, page_id, ${WINDOW_SUMS} FROM gsc_daily_query_page
         WHERE ${IN_WINDOW} AND query_id IN (SELECT value FROM json_each(:queryIds))
         GROUP BY query_id, page_id
       ) JOIN gsc_queries USING (query_id) JOIN gsc_pages USING (page_id)
       WHERE impressions > 0
       ORDER BY query_id, impressions DESC, clicks DESC, page_id`,
    )
    .iterate({
      siteUid,
      sourceId,
      startDate,
      endDate,
      filterScope: UNFILTERED,
      queryIds: JSON.stringify(queryIds),
    });
  return rows as unknown as Iterable<WindowQueryPage>;
}
