import type { DerivedObject } from '../schema-definition.ts';
import { IS_OPEN_FINDING, severityRank, triageConditionsSql } from './triage-conditions.ts';

/** A freeze is over after its last day, though its release keeps the mark. Without a day it lasts until it is lifted. */
const FREEZE_HOLDS = `freeze_active = 1 AND coalesce(post_crawl_read_date >= date('now'), 1)`;

/**
 * What readers of the workspace ask for, agents' queries included. A view that takes every column of a table
 * follows the table's own order.
 */
export const WORKSPACE_VIEWS: DerivedObject[] = [
  {
    type: 'view',
    name: 'v_sites',
    sql: `
      CREATE VIEW v_sites AS
      SELECT
        sites.*,
        (SELECT max(started_at) FROM collection_runs WHERE site_uid = sites.site_uid) AS last_run_at,
        (SELECT count(*) FROM site_releases WHERE site_uid = sites.site_uid AND ${FREEZE_HOLDS})
          AS active_freeze_count,
        (SELECT max(post_crawl_read_date) FROM site_releases
          WHERE site_uid = sites.site_uid AND ${FREEZE_HOLDS}) AS active_freeze_until,
        (SELECT count(*) FROM work_orders WHERE site_uid = sites.site_uid AND status IN
          ('draft', 'ready', 'claimed', 'submitted', 'verifying', 'pr_open', 'needs_input')) AS open_work_orders,
        (SELECT count(*) FROM crawl_findings
          WHERE site_uid = sites.site_uid AND resolved_at IS NULL AND severity = 'high') AS open_high_findings
      FROM sites`,
  },
  {
    type: 'view',
    name: 'v_triage_inbox',
    // A decision covers the occurrence it was made on, or a crawl problem on no more pages than then, and nothing
    // that has become more severe. Dismissing never hides a condition that stops the site or its collection.
    sql: `
      CREATE VIEW v_triage_inbox AS
      SELECT * FROM (${triageConditionsSql("date('now')")}
      ) AS entry
      WHERE (kind <> 'freeze_active' OR coalesce(due_date >= date('now'), 1)) AND NOT EXISTS (
        SELECT 1 FROM inbox_decisions AS decided
        WHERE decided.entry_key = entry.triage_id
          AND (
            decided.occurrence IS entry.occurrence
            OR entry.kind = 'crawl_issue'
              AND CAST(entry.occurrence AS INTEGER) <= CAST(decided.occurrence AS INTEGER)
          )
          AND ${severityRank('entry.severity')} <= ${severityRank('decided.severity')}
          AND CASE decided.decision
            WHEN 'dismissed' THEN entry.kind NOT IN
              ('site_unreachable', 'site_settings', 'site_down', 'google_auth_expired', 'keyring_unavailable')
            ELSE datetime(decided.snoozed_until) > datetime('now')
          END
      )`,
  },
  {
    type: 'view',
    name: 'v_quick_wins',
    sql: `
      CREATE VIEW v_quick_wins AS
      SELECT
        id, site_uid, slug AS site_slug, name AS site_name, domain, page_url, severity, title, detail,
        evidence_json ->> 'query' AS query_text,
        evidence_json ->> 'position' AS position,
        evidence_json ->> 'impressions' AS impressions,
        evidence_json ->> 'clicks' AS clicks,
        evidence_json ->> 'est_monthly_clicks_gain' AS est_monthly_clicks_gain,
        evidence_json ->> 'est_monthly_clicks_high' AS est_monthly_clicks_gain_high,
        evidence_json ->> 'est_monthly_clicks_basis' AS est_monthly_clicks_gain_basis,
        evidence_json ->> 'primary_segment' AS primary_segment,
        evidence_json ->> 'priority_score' AS priority_score,
        coalesce(evidence_json ->> 'frozen', 0) AS is_frozen,
        evidence_json, detected_at
      FROM crawl_findings JOIN sites USING (site_uid)
      WHERE finding_kind = 'quick_win' AND ${IS_OPEN_FINDING}`,
  },
  {
    type: 'view',
    name: 'v_cannibalisation',
    sql: `
      CREATE VIEW v_cannibalisation AS
      SELECT
        id, site_uid, slug AS site_slug, name AS site_name, domain, page_url AS primary_url,
        severity, title, detail,
        evidence_json ->> 'query' AS query_text,
        evidence_json ->> 'impressions' AS impressions,
        evidence_json ->> 'split_share' AS split_share,
        evidence_json ->> 'competing_urls' AS competing_urls_json,
        evidence_json, detected_at
      FROM crawl_findings JOIN sites USING (site_uid)
      WHERE finding_kind = 'cannibalisation' AND resolved_at IS NULL`,
  },
  {
    type: 'view',
    name: 'v_rank_history',
    sql: `
      CREATE VIEW v_rank_history AS
      SELECT
        rank.id, rank.site_uid, sites.slug AS site_slug, sites.name AS site_name, sites.domain,
        rank.target_id, target.target_key, target.label AS target_label, target.grid_row, target.grid_col,
        rank.observed_at, rank.observed_date, rank.kind, rank.query_text, rank.location_label,
        rank.location_coordinate, rank.rank_pos, rank.matched_url, rank.matched_cid, rank.aio_present,
        rank.aio_cited, rank.own_rating, rank.own_reviews, rank.top3_competitors_json, rank.dfs_cache_key,
        rank.cost_micros, rank.reused_from_cache, rank.data_observed_at
      FROM rank_observations AS rank
      JOIN sites ON sites.site_uid = rank.site_uid
      LEFT JOIN tracked_targets AS target ON target.id = rank.target_id`,
  },
  {
    type: 'view',
    name: 'v_releases',
    sql: `
      CREATE VIEW v_releases AS
      SELECT
        release.id, site_uid, release_date, label, commit_sha, detection_source, issues_json,
        affected_prefixes_json, post_crawl_read_date, ${FREEZE_HOLDS} AS freeze_active, verdict,
        verdict_metrics_json, verdict_signed_at, release.notes, verdict_is_final, verdict_ready_date,
        slug AS site_slug, name AS site_name, domain
      FROM site_releases AS release JOIN sites USING (site_uid)`,
  },
  {
    type: 'view',
    name: 'v_release_proposals',
    sql: `
      CREATE VIEW v_release_proposals AS
      SELECT
        proposal_key, site_uid, slug AS site_slug, name AS site_name, grouping, tag_name, deploy_ref,
        base_commit, first_commit, last_commit, release_date, commit_count, commits_json, pages_json,
        changed_files, unmapped_files, first_seen_at, release_proposals.updated_at
      FROM release_proposals JOIN sites USING (site_uid)`,
  },
  {
    type: 'view',
    name: 'v_work_orders',
    sql: `
      CREATE VIEW v_work_orders AS
      SELECT work_orders.*, slug AS site_slug, name AS site_name, domain, repo_path, publish_policy
      FROM work_orders JOIN sites USING (site_uid)`,
  },
  {
    type: 'view',
    name: 'v_facts',
    // Compared as instants: as text, an expiry of this morning would stand after any moment of today.
    sql: `
      CREATE VIEW v_facts AS
      SELECT
        verified_facts.*, slug AS site_slug, name AS site_name, domain,
        coalesce(datetime(expires_at) <= datetime('now'), 0) AS is_expired
      FROM verified_facts JOIN sites USING (site_uid)`,
  },
  {
    type: 'view',
    name: 'v_local_proof',
    sql: `
      CREATE VIEW v_local_proof AS
      SELECT local_proof_items.*, slug AS site_slug, name AS site_name, domain
      FROM local_proof_items JOIN sites USING (site_uid)`,
  },
  {
    type: 'view',
    name: 'v_visibility',
    sql: `
      CREATE VIEW v_visibility AS
      SELECT visibility_observations.*, slug AS site_slug, name AS site_name, domain
      FROM visibility_observations JOIN sites USING (site_uid)`,
  },
  {
    type: 'view',
    name: 'v_ga4_daily',
    // A site's property is kept with or without its prefix, a day's always with it.
    sql: `
      CREATE VIEW v_ga4_daily AS
      SELECT
        site_uid, slug AS site_slug, name AS site_name, domain, property_id, date, reported, sessions,
        engaged_sessions, key_events_raw, organic_sessions, ai_assistant_sessions, gbp_sessions,
        gbp_sessions_status, collected_at
      FROM ga4_daily JOIN sites USING (site_uid)
      WHERE property_id = 'properties/' || replace(trim(coalesce(ga4_property_id, '')), 'properties/', '')`,
  },
];
