/**
 * The figures of each site's current property: those of two properties never add up. CROSS JOIN keeps the sites in
 * front, so that a question about one reads no other's figures.
 */
function currentFigures(table: 'gsc_daily_site' | 'gsc_daily_query'): string {
  // The fragment goes right after FROM, and the views lean on its aliases: source, sites and day.
  // The LEFT JOIN keeps figures whose site has no row in sites, with a null slug and name. The
  // test on retired_at stands in the ON of the CROSS JOIN, which is an inner join, so it drops
  // retired sources altogether; in the ON of the LEFT JOIN it would only blank the site's columns.
  // With 40 clicks under a retired source and 70 under the current one, a view gives 70, not 110.
  // The table's name is pasted in as text, which the two-name type keeps to known tables.
  return `
    gsc.gsc_sources AS source
    LEFT JOIN sites ON sites.site_uid = source.site_uid
    CROSS JOIN gsc.${table} AS day
      ON day.site_uid = source.site_uid AND day.source_id = source.source_id AND source.retired_at IS NULL`;
}

/**
 * Summed views group by every column that tells rows apart, the site's names included: SQLite narrows the rows down
 * before it sums them only by columns that it groups by.
 */
export const SEARCH_CONSOLE_VIEW_SQL = {
  v_gsc_daily: `
    SELECT
      day.site_uid, slug AS site_slug, name AS site_name, property, date, filter_scope, anchor_kind,
      clicks, impressions, position, fetched_at
    FROM ${currentFigures('gsc_daily_site')}`,

  v_gsc_segments: `
    SELECT
      day.site_uid, slug AS site_slug, property, date, filter_scope,
      coalesce(class.primary_segment, 'general_service_guide') AS primary_segment,
      coalesce(class.is_brand, 0) AS is_brand,
      count(*) AS query_count,
      sum(clicks) AS clicks,
      sum(impressions) AS impressions,
      sum(position * impressions) / nullif(sum(impressions), 0) AS avg_position
    FROM ${currentFigures('gsc_daily_query')}
    LEFT JOIN gsc.gsc_query_classifications AS class
      ON class.site_uid = day.site_uid AND class.ruleset_hash = sites.gsc_ruleset_hash
      AND class.query_id = day.query_id
    GROUP BY
      day.site_uid, slug, property, date, filter_scope,
      coalesce(class.primary_segment, 'general_service_guide'), coalesce(class.is_brand, 0)`,

  v_gsc_reconciliation: `
    SELECT
      *,
      property_clicks - attributed_clicks AS unattributed_clicks,
      property_impressions - attributed_impressions AS unattributed_impressions,
      round(100.0 * (property_clicks - attributed_clicks) / nullif(property_clicks, 0), 2)
        AS unattributed_clicks_pct
    FROM (
      SELECT
        day.site_uid, slug AS site_slug, property, day.date, day.filter_scope,
        day.clicks AS property_clicks,
        day.impressions AS property_impressions,
        day.position AS property_position,
        page_total.clicks AS page_anchor_clicks,
        page_total.impressions AS page_anchor_impressions,
        iif(queries.row_count IS NULL, NULL, coalesce(sum(query.clicks), 0)) AS attributed_clicks,
        iif(queries.row_count IS NULL, NULL, coalesce(sum(query.impressions), 0)) AS attributed_impressions,
        queries.row_count AS attributed_query_count,
        queries.truncated AS queries_truncated
      FROM ${currentFigures('gsc_daily_site')}
      LEFT JOIN gsc.gsc_daily_site AS page_total
        ON page_total.site_uid = day.site_uid AND page_total.source_id = day.source_id
        AND page_total.date = day.date AND page_total.filter_scope = 'unfiltered'
        AND page_total.anchor_kind = 'page'
      LEFT JOIN gsc.gsc_partition_log AS queries
        ON queries.source_id = day.source_id AND queries.date = day.date AND queries.search_type = 'web'
        AND queries.filter_scope = day.filter_scope AND queries.grain = 'query'
      LEFT JOIN gsc.gsc_daily_query AS query
        ON query.site_uid = day.site_uid AND query.source_id = day.source_id
        AND query.date = day.date AND query.filter_scope = day.filter_scope
      WHERE day.anchor_kind = 'property'
      GROUP BY day.site_uid, slug, property, day.date, day.filter_scope
    )`,
};
