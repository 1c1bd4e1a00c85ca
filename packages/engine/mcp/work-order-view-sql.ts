import { IS_OPEN_FINDING } from '../storage/schema/triage-conditions.ts';

/** The results of each page, or the one that older versions kept by itself. The address can be where a page leads. */
function resultsIn(column: string): string {
  return `
    SELECT
      work_orders.id AS work_order_id, page_key(coalesce(value ->> 'page', value ->> 'url')) AS page_key, value AS result
    FROM work_orders JOIN json_each(coalesce(${column} -> 'results', json_array(json(${column}))))`;
}

/** What the views of Work Order pages are made of. Pages meet by their key, however their address was written. */
export const WORK_ORDER_HELPER_SQL = {
  work_order_targets: `
    SELECT *, page_key(page_url) AS page_key
    FROM (
      SELECT
        work_orders.id AS work_order_id, site_uid, slug AS site_slug, status, kind,
        target.key AS page_index, target.value AS target_url, absolute_url(target.value, url) AS page_url
      FROM work_orders JOIN sites USING (site_uid) JOIN json_each(target_urls_json) AS target
      WHERE target.type = 'text'
    )`,

  open_page_findings: `
    SELECT
      site_uid, page_key(absolute_url(page_url, url)) AS page_key,
      finding_kind, severity, title, detail, evidence_json, detected_at
    FROM crawl_findings JOIN sites USING (site_uid)
    WHERE ${IS_OPEN_FINDING}`,

  work_order_canaries: resultsIn('canary_result_json'),
  work_order_inspections: resultsIn('url_inspection_json'),
};

const TARGET = 'target.work_order_id, target.site_uid, target.site_slug, target.page_index, target.page_url';

export const WORK_ORDER_VIEW_SQL = {
  v_work_order_pages: `
    SELECT
      target.work_order_id, target.site_uid, site_slug, status AS work_order_status, kind AS work_order_kind,
      page_index, target_url, page_url,
      coalesce(findings, 0) AS open_findings,
      coalesce(high_findings, 0) AS open_high_findings,
      canary.result ->> 'passed' AS canary_passed,
      canary.result ->> 'httpStatus' AS canary_http_status,
      canary.result ->> 'checkedAtUtc' AS canary_checked_at,
      (
        SELECT result ->> 'verdict' FROM work_order_inspections AS inspection
        WHERE inspection.work_order_id = target.work_order_id AND inspection.page_key = target.page_key
      ) AS url_inspection_verdict
    FROM work_order_targets AS target
    LEFT JOIN (
      SELECT
        site_uid, page_key, count(*) AS findings, count(*) FILTER (WHERE severity = 'high') AS high_findings
      FROM open_page_findings
      GROUP BY site_uid, page_key
    ) AS found ON found.site_uid = target.site_uid AND found.page_key = target.page_key
    LEFT JOIN work_order_canaries AS canary
      ON canary.work_order_id = target.work_order_id AND canary.page_key = target.page_key`,

  v_work_order_page_evidence: `
    SELECT
      ${TARGET}, 'finding' AS evidence_kind, finding_kind AS item_kind, severity, title, detail, evidence_json,
      detected_at AS observed_at
    FROM work_order_targets AS target JOIN open_page_findings USING (site_uid, page_key)

    UNION ALL
    SELECT
      ${TARGET}, 'canary',
      iif(result ->> 'passed', 'passed', 'failed'),
      iif(result ->> 'passed', 'info', 'high'),
      iif(result ->> 'passed', 'Live check passed', 'Live check failed'),
      coalesce((
        SELECT group_concat(value ->> 'detail', ' ') FROM json_each(result, '$.checks')
        WHERE NOT value ->> 'passed'
      ), ''),
      result, result ->> 'checkedAtUtc'
    FROM work_order_targets AS target JOIN work_order_canaries USING (work_order_id, page_key)

    UNION ALL
    SELECT
      ${TARGET}, 'url_inspection',
      coalesce(result ->> 'verdict', 'error'),
      CASE result ->> 'verdict' WHEN 'PASS' THEN 'info' WHEN 'FAIL' THEN 'high' ELSE 'medium' END,
      coalesce(result ->> 'coverageState', 'URL Inspection'),
      coalesce(result ->> 'error', ''),
      result, NULL
    FROM work_order_targets AS target JOIN work_order_inspections USING (work_order_id, page_key)`,

  v_work_order_page_queries: `
    WITH
      last_day AS (
        SELECT source.site_uid, source_id, max(date) AS window_end
        FROM gsc.gsc_sources AS source JOIN gsc.gsc_partition_log USING (source_id)
        WHERE retired_at IS NULL AND search_type = 'web' AND grain = 'query_page'
        GROUP BY source_id
      ),
      pages AS MATERIALIZED (SELECT page_id, page_key(page_url) AS page_key FROM gsc.gsc_pages)
    SELECT
      ${TARGET}, query_text,
      sum(clicks) AS clicks,
      sum(impressions) AS impressions,
      sum(position * impressions) / nullif(sum(impressions), 0) AS avg_position,
      count(DISTINCT date) AS days_with_impressions,
      date(window_end, '-27 days') AS window_start,
      window_end
    FROM work_order_targets AS target
    CROSS JOIN last_day ON last_day.site_uid = target.site_uid
    CROSS JOIN pages ON pages.page_key = target.page_key
    CROSS JOIN gsc.gsc_daily_query_page AS day
      ON day.site_uid = target.site_uid AND day.source_id = last_day.source_id AND day.page_id = pages.page_id
      AND date BETWEEN date(window_end, '-27 days') AND window_end
    JOIN gsc.gsc_queries USING (query_id)
    GROUP BY target.work_order_id, target.page_index, query_id`,
};
