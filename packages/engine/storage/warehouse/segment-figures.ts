import type { QuerySegment } from '#gsc-segments/query-classifier.ts';
import { all } from '../query.ts';
import { DAYS_WITHOUT_SEARCHES, SHOWN_FROM } from './coverage.ts';
import type { GscStore } from './gsc-store.ts';
import type { PropertyScope } from './property-days.ts';

export interface SegmentFigures {
  /** Null for queries that the ruleset has yet to classify */
  segment: QuerySegment | null;
  clicks: number;
  impressions: number;
  queryCount: number;
  /** Null without impressions to weigh by */
  position: number | null;
}

export interface QueryDay {
  date: string;
  clicks: number;
  impressions: number;
  nonBrandClicks: number;
  nonBrandImpressions: number;
}

const QUERIES_COLLECTED = `
  source_id = :sourceId AND date BETWEEN :startDate AND :endDate AND search_type = 'web'
  AND filter_scope = :filterScope AND grain = 'query' AND final_at_fetch = 1 AND date >= ${SHOWN_FROM}`;

/** The listed queries by segment, of the days whose queries were collected final. */
export function getSegmentFigures(
  store: GscStore,
  { siteUid, sourceId, filterScope }: PropertyScope,
  rulesetHash: string,
  startDate: string,
  endDate: string,
): SegmentFigures[] {
  return all(
    store.db,
    // Summed by query first: there are far fewer of them than rows, and each is looked up once.
    `SELECT primary_segment AS segment, sum(clicks) AS clicks, sum(impressions) AS impressions,
       count(*) AS queryCount, sum(weighted) / nullif(sum(impressions), 0) AS position
     FROM (
       SELECT query_id AS id, sum(clicks) AS clicks, sum(impressions) AS impressions,
         sum(position * impressions) AS weighted
       FROM gsc_daily_query
       WHERE site_uid = :siteUid AND source_id = :sourceId AND filter_scope = :filterScope
         AND date IN (SELECT date FROM gsc_partition_log WHERE ${QUERIES_COLLECTED})
       GROUP BY query_id
     ) LEFT JOIN gsc_query_classifications
       ON site_uid = :siteUid AND ruleset_hash = :rulesetHash AND query_id = id
     GROUP BY primary_segment`,
    { siteUid, sourceId, filterScope, rulesetHash, startDate, endDate },
  );
}

/**
 * The days whose queries were collected final, with the sums of those listed. Without those that Google left out, and those
 * before it first showed the property.
 */
export function getQueryDays(
  store: GscStore,
  { siteUid, sourceId, filterScope }: PropertyScope,
  rulesetHash: string,
  startDate: string,
  endDate: string,
): QueryDay[] {
  return all(
    store.db,
    `WITH brand AS MATERIALIZED (
       SELECT query_id FROM gsc_query_classifications
       WHERE site_uid = :siteUid AND ruleset_hash = :rulesetHash AND is_brand = 1
     ), listed AS MATERIALIZED (
       SELECT date, sum(clicks) AS clicks, sum(impressions) AS impressions,
         sum(clicks) FILTER (WHERE query_id IN brand) AS brand_clicks,
         sum(impressions) FILTER (WHERE query_id IN brand) AS brand_impressions
       FROM gsc_daily_query
       WHERE site_uid = :siteUid AND source_id = :sourceId AND date BETWEEN :startDate AND :endDate
         AND filter_scope = :filterScope
       GROUP BY date
     )
     SELECT date, coalesce(clicks, 0) AS clicks, coalesce(impressions, 0) AS impressions,
       coalesce(clicks - coalesce(brand_clicks, 0), 0) AS nonBrandClicks,
       coalesce(impressions - coalesce(brand_impressions, 0), 0) AS nonBrandImpressions
     FROM gsc_partition_log LEFT JOIN listed USING (date)
     WHERE ${QUERIES_COLLECTED} AND date NOT IN (
       ${DAYS_WITHOUT_SEARCHES} AND log.filter_scope = :filterScope
     )
     ORDER BY date`,
    { siteUid, sourceId, filterScope, rulesetHash, startDate, endDate },
  );
}

/** The kind of search that each of a site's queries is, by the query's id. */
export function getQuerySegments(
  store: GscStore,
  siteUid: string,
  rulesetHash: string,
): Map<number, QuerySegment> {
  const rows = all<{ query_id: number; primary_segment: QuerySegment }>(
    store.db,
    `SELECT query_id, primary_segment FROM gsc_query_classifications
     WHERE site_uid = :siteUid AND ruleset_hash = :rulesetHash`,
    { siteUid, rulesetHash },
  );
  return new Map(rows.map((row) => [row.query_id, row.primary_segment]));
}
