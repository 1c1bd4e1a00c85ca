/** How severities compare; a low finding weighs no more than an informing one. */
export const severityRank = (severity: string) =>
  `CASE ${severity} WHEN 'high' THEN 3 WHEN 'medium' THEN 2 ELSE 1 END`;

/** What a crawl finding is about, the same on every page. */
export const CRAWL_RULE = `CAST(coalesce(
  evidence_json ->> 'rule',
  iif(title LIKE '[%' AND instr(title, ']') > 2, substr(title, 2, instr(title, ']') - 2), 'other')
) AS TEXT)`;

/** An open finding of a page that can be worked on: one that is gone, at this very address, is no quick win. */
export const IS_OPEN_FINDING = `resolved_at IS NULL AND (finding_kind <> 'quick_win' OR NOT EXISTS (
  SELECT 1 FROM alerts
  WHERE alerts.site_uid = crawl_findings.site_uid AND kind = 'dead_url' AND state = 'open'
    AND alerts.evidence_json ->> 'url' = page_url
))`;

/**
 * Every condition in the workspace that belongs in the Inbox, before the owner's decisions are applied. Its keys
 * are made of what outlives a refresh, a copied generation and a restore, never of a finding's row id.
 *
 * `today` is SQL for the UTC day that due dates are compared with. It becomes part of the query as it stands.
 */
export function triageConditionsSql(today: string): string {
  return `
    SELECT
      'verdict:' || site_releases.id AS triage_id, 'high' AS severity, 'verdict_ready' AS kind,
      site_uid, slug AS site_slug, name AS site_name,
      'Read-back verdict ready: ' || label AS title,
      'Release from ' || release_date || ' could be read back from ' || verdict_ready_date AS detail,
      verdict_ready_date AS due_date, 'Review Verdict' AS action_label,
      NULL AS occurrence, 'release:' || site_releases.id AS focus
    FROM site_releases JOIN sites USING (site_uid)
    WHERE verdict IS NULL AND verdict_ready_date <= ${today}

    UNION ALL
    SELECT
      'finding:' || site_uid || ':' || finding_kind || CASE finding_kind
        WHEN 'site_unreachable' THEN ''
        WHEN 'site_settings' THEN ':' || coalesce(evidence_json ->> 'setting', page_url)
        WHEN 'gsc_coverage' THEN
          ':' || coalesce(evidence_json ->> 'kind', '') || ':' || coalesce(evidence_json ->> 'sourceId', '')
        WHEN 'quick_win' THEN ':' || coalesce(evidence_json ->> 'query', '') || '@' || page_url
        WHEN 'cannibalisation' THEN ':' || coalesce(evidence_json ->> 'query', '@' || page_url)
        WHEN 'health' THEN iif(evidence_json ->> 'metaRobots' IS NULL, ':http_error', ':noindex')
        ELSE '@' || page_url
      END,
      severity,
      CASE finding_kind
        WHEN 'url_inspection' THEN 'index_problem'
        WHEN 'competitor_diff' THEN 'competitor_change'
        WHEN 'site_unreachable' THEN finding_kind
        WHEN 'site_settings' THEN finding_kind
        WHEN 'gsc_coverage' THEN finding_kind
        WHEN 'quick_win' THEN finding_kind
        WHEN 'cannibalisation' THEN finding_kind
        WHEN 'link_starvation' THEN finding_kind
        ELSE 'site_regression'
      END,
      site_uid, slug, name, title, detail, NULL,
      CASE finding_kind
        WHEN 'site_unreachable' THEN 'Check Site'
        WHEN 'site_settings' THEN 'Fix Setting'
        WHEN 'gsc_coverage' THEN 'Review Coverage'
        WHEN 'quick_win' THEN 'Open Quick Win'
        WHEN 'cannibalisation' THEN 'Inspect Pages'
        WHEN 'link_starvation' THEN 'Inspect Page'
        WHEN 'url_inspection' THEN 'Inspect Page'
        WHEN 'competitor_diff' THEN 'Inspect Change'
        ELSE 'Inspect Finding'
      END,
      iif(finding_kind = 'site_unreachable', coalesce(evidence_json ->> 'firstSeenAt', detected_at), NULL),
      CASE finding_kind
        WHEN 'site_unreachable' THEN 'check:answering'
        WHEN 'site_settings' THEN 'setting:' || coalesce(evidence_json ->> 'setting', '')
        WHEN 'gsc_coverage' THEN 'check:search_console'
        WHEN 'quick_win' THEN 'quick-win:' || coalesce(evidence_json ->> 'query', '') || '@' || page_url
        ELSE 'page:' || page_url
      END
    FROM crawl_findings JOIN sites USING (site_uid)
    WHERE ${IS_OPEN_FINDING} AND severity IN ('high', 'medium') AND finding_kind <> 'crawl'

    UNION ALL
    SELECT
      'finding:' || site_uid || ':crawl:' || rule, iif(worst = 3, 'high', 'medium'), 'crawl_issue',
      site_uid, slug, name,
      'Site crawl: one problem on ' || pages || iif(pages = 1, ' page', ' pages'),
      'The same problem was found on ' || pages || iif(pages = 1, ' page', ' pages')
        || ' of the site; the Inbox lists them.',
      NULL, 'Inspect Finding', CAST(pages AS TEXT), 'crawl:' || rule
    FROM (
      SELECT
        site_uid,
        ${CRAWL_RULE} AS rule,
        max(${severityRank('severity')}) AS worst,
        count(DISTINCT page_url) AS pages
      FROM crawl_findings
      WHERE finding_kind = 'crawl' AND resolved_at IS NULL
      GROUP BY site_uid, rule
    ) JOIN sites USING (site_uid)
    WHERE worst > 1

    UNION ALL
    SELECT
      'wo:' || id, iif(status = 'needs_input', 'high', 'medium'), 'work_order_review',
      site_uid, slug, name,
      'Work Order (' || status || '): ' || title,
      'Playbook ' || playbook_slug || ' · priority ' || priority_score,
      lease_expires_at, 'Review Work Order', status, 'work-order:' || id
    FROM work_orders JOIN sites USING (site_uid)
    WHERE status IN ('submitted', 'needs_input', 'abandoned')

    UNION ALL
    SELECT
      'fact:' || site_uid || ':' || fact_key, 'medium', 'expiring_fact',
      site_uid, slug, name,
      'Expiring verified fact: ' || fact_key,
      'Expires on ' || expires_at || ' (source: ' || source_kind || ')',
      expires_at, 'Renew Fact', expires_at, 'fact:' || fact_key
    FROM verified_facts JOIN sites USING (site_uid)
    WHERE datetime(expires_at) <= datetime('now', '+30 days')

    UNION ALL
    SELECT
      'freeze:' || site_releases.id, 'info', 'freeze_active',
      site_uid, slug, name,
      'Route freeze active: ' || label,
      'Frozen prefixes: ' || affected_prefixes_json,
      post_crawl_read_date, 'Inspect Freeze', NULL, 'release:' || site_releases.id
    FROM site_releases JOIN sites USING (site_uid)
    WHERE freeze_active = 1`;
}
