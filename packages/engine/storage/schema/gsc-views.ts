import type { DerivedObject } from '../schema-definition.ts';

/**
 * The warehouse's views. None adds up figures of two sources. What Search Console withholds is never stored as a
 * row: it is the difference between a day's total and the rows listed for it, and unknown where no rows were
 * collected.
 */
export const GSC_DERIVED: DerivedObject[] = [
  {
    type: 'view',
    name: 'v_gsc_daily_query_resolved',
    sql: `
      CREATE VIEW v_gsc_daily_query_resolved AS
      SELECT site_uid, source_id, date, filter_scope, query_id, query_text, clicks, impressions, position
      FROM gsc_daily_query JOIN gsc_queries USING (query_id)`,
  },
  {
    type: 'view',
    name: 'v_gsc_daily_page_resolved',
    sql: `
      CREATE VIEW v_gsc_daily_page_resolved AS
      SELECT site_uid, source_id, date, filter_scope, page_id, page_url, clicks, impressions, position
      FROM gsc_daily_page JOIN gsc_pages USING (page_id)`,
  },
  {
    type: 'view',
    name: 'v_gsc_daily_query_page_resolved',
    sql: `
      CREATE VIEW v_gsc_daily_query_page_resolved AS
      SELECT
        site_uid, source_id, date, filter_scope, query_id, query_text, page_id, page_url,
        clicks, impressions, position
      FROM gsc_daily_query_page JOIN gsc_queries USING (query_id) JOIN gsc_pages USING (page_id)`,
  },
  {
    type: 'view',
    name: 'v_gsc_reconciliation',
    // Grouped by the key of the totals, so that one pass over a day's query rows serves every figure made of them.
    sql: `
      CREATE VIEW v_gsc_reconciliation AS
      SELECT
        total.site_uid, total.source_id, total.date, total.filter_scope,
        total.clicks AS property_clicks,
        total.impressions AS property_impressions,
        total.position AS property_position,
        total.fetched_at,
        page_anchor.clicks AS page_anchor_clicks,
        page_anchor.impressions AS page_anchor_impressions,
        page_anchor.position AS page_anchor_position,
        iif(queries.row_count IS NULL, NULL, coalesce(sum(query.clicks), 0)) AS attributed_query_clicks,
        iif(queries.row_count IS NULL, NULL, coalesce(sum(query.impressions), 0)) AS attributed_query_impressions,
        queries.row_count AS attributed_query_count,
        queries.truncated AS queries_truncated,
        iif(queries.row_count IS NULL, NULL, total.clicks - coalesce(sum(query.clicks), 0))
          AS unattributed_clicks,
        iif(queries.row_count IS NULL, NULL, total.impressions - coalesce(sum(query.impressions), 0))
          AS unattributed_impressions,
        iif(pages.row_count IS NULL, NULL, (
          SELECT coalesce(sum(clicks), 0) FROM gsc_daily_page AS page
          WHERE page.site_uid = total.site_uid AND page.source_id = total.source_id AND page.date = total.date
        )) AS unfiltered_page_clicks,
        iif(pages.row_count IS NULL, NULL, (
          SELECT coalesce(sum(impressions), 0) FROM gsc_daily_page AS page
          WHERE page.site_uid = total.site_uid AND page.source_id = total.source_id AND page.date = total.date
        )) AS unfiltered_page_impressions,
        pages.row_count AS unfiltered_page_count
      FROM gsc_daily_site AS total
      LEFT JOIN gsc_daily_site AS page_anchor
        ON page_anchor.site_uid = total.site_uid AND page_anchor.source_id = total.source_id
        AND page_anchor.date = total.date AND page_anchor.filter_scope = 'unfiltered'
        AND page_anchor.anchor_kind = 'page'
      LEFT JOIN gsc_partition_log AS queries
        ON queries.source_id = total.source_id AND queries.date = total.date AND queries.search_type = 'web'
        AND queries.filter_scope = total.filter_scope AND queries.grain = 'query'
      LEFT JOIN gsc_partition_log AS pages
        ON pages.source_id = total.source_id AND pages.date = total.date AND pages.search_type = 'web'
        AND pages.filter_scope = 'unfiltered' AND pages.grain = 'page'
      LEFT JOIN gsc_daily_query AS query
        ON query.site_uid = total.site_uid AND query.source_id = total.source_id
        AND query.date = total.date AND query.filter_scope = total.filter_scope
      WHERE total.anchor_kind = 'property'
      GROUP BY total.site_uid, total.source_id, total.date, total.filter_scope`,
  },
  {
    type: 'view',
    name: 'v_gsc_daily_segments',
    sql: `
      CREATE VIEW v_gsc_daily_segments AS
      SELECT
        site_uid, source_id, ruleset_hash, date, filter_scope, primary_segment, is_brand,
        sum(clicks) AS clicks,
        sum(impressions) AS impressions,
        count(*) AS query_count,
        sum(position * impressions) / nullif(sum(impressions), 0) AS weighted_position
      FROM gsc_daily_query JOIN gsc_query_classifications USING (site_uid, query_id)
      GROUP BY site_uid, source_id, ruleset_hash, date, filter_scope, primary_segment, is_brand`,
  },
];
