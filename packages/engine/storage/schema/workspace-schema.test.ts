import type { DatabaseSync, SQLInputValue } from 'node:sqlite';
import { expect, test } from 'vitest';
import { workspaceOfVersion } from '#test/support/workspace-of-version.ts';
import { all, get, run } from '../query.ts';

/** Agents' queries and the views that take every column of a table see this order. */
const COLUMNS = `
  schema_version: version
  workspace_meta: key value
  sites: site_uid slug name client_group tags_json domain url sitemap_url legacy_folder
    prospect_expires_at has_gbp has_local_grid has_repo app_store_id linked_aso_slug cadence_mode
    repo_path app_subdir framework publish_policy build_config_json gsc_property ga4_property_id
    bing_site_url cloudflare_zone_id country_code default_location_code language_code brand_exclude_regex
    brand_exclude_flags key_events_json gsc_segmentation_json gsc_ruleset_hash monthly_budget_micros
    created_at updated_at time_zone
  site_locations: id site_uid label gbp_cid gbp_place_id gbp_resource_name gbp_utm_campaign
    is_sab_hidden_address center_lat center_lng grid_size grid_radius_km service_areas_json active
    created_at
  tracked_targets: id target_key site_uid location_id kind query_text location_code location_name
    location_coordinate grid_row grid_col label load_aio force_web_search active created_at updated_at
  site_service_terms: site_uid position term
  site_holiday_regions: site_uid region updated_at
  owner_holidays: region year holiday_date name added_at source_note
  collection_runs: id site_uid run_kind started_at finished_at status cost_micros summary_json
    payload_blob_sha256
  metric_observations: id site_uid observed_date source metric_key dimension_key value_num value_text
    provenance_json run_id
  rank_observations: id site_uid target_id observed_at observed_date kind query_text location_label
    location_coordinate rank_pos matched_url matched_cid aio_present aio_cited own_rating own_reviews
    top3_competitors_json dfs_cache_key cost_micros reused_from_cache data_observed_at
  ga4_daily: site_uid property_id date reported sessions engaged_sessions key_events_raw organic_sessions
    ai_assistant_sessions ai_assistant_channel_sessions ai_assistant_source_sessions gbp_sessions
    gbp_sessions_status gbp_utm_campaign run_id collected_at
  ga4_organic_days: site_uid property_id date dimension truncated organic_sessions collected_at
  ga4_organic_items: site_uid property_id dimension date item sessions engaged_sessions
  site_releases: id site_uid release_date label commit_sha detection_source issues_json
    affected_prefixes_json post_crawl_read_date freeze_active verdict verdict_metrics_json
    verdict_signed_at notes verdict_is_final verdict_ready_date
  release_proposals: proposal_key site_uid grouping tag_name deploy_ref base_commit first_commit
    last_commit release_date commit_count commits_json pages_json changed_files unmapped_files
    first_seen_at updated_at
  release_git_scans: site_uid scanned_at outcome reason deploy_ref head_commit proposal_count
  page_content_hashes: site_uid page_url observed_at http_status raw_html_sha256 hydrated_text_sha256
    title h1 canonical_url word_count subject raw_visible_text_sha256 internal_links_json
  verified_facts: id site_uid fact_key value_json source_kind source_ref verified_at expires_at
  local_proof_items: id site_uid locality postcode service_slug job_date source summary asset_path
    review_excerpt created_at
  lead_receipts: id site_uid received_at source_page channel utm_source utm_campaign locality_hint
    lead_reference client_verdict job_value_cents currency_code verdict_updated_at external_id
    forward_outcome qualified_at
  site_decisions: id site_uid category title rationale status metadata_json decided_at updated_at
  timeline_annotations: id site_uid note_date text client_visible created_by created_at updated_at
  work_orders: id site_uid kind title priority_score playbook_slug target_urls_json redirect_rules_json
    brief_md facts_snapshot_json acceptance_checks_json status claimed_by_agent claimed_at
    lease_expires_at branch_name commit_sha pr_url claim_audit_json canary_result_json url_inspection_json
    release_id created_at updated_at lease_token_id base_commit scope_json
  work_order_verification: id site_uid work_order_id kind release_id commit_sha recorded_at evidence_json
  playbook_addenda: id site_uid playbook_slug content_md updated_at
  agent_activity_events: id actor_id site_uid event_kind tool_name summary payload_json created_at
  operation_receipt: actor_id operation idempotency_key request_hash result_json created_at
  inbox_decisions: entry_key site_uid kind decision snoozed_until severity occurrence decided_at
  crawl_findings: id site_uid run_id page_url finding_kind severity title detail evidence_json resolved_at
    detected_at
  site_checks: id site_uid checked_at vantage outcome http_status elapsed_ms final_url detail after_wake
  network_probes: id checked_at vantage ok detail
  site_certificates: site_uid host not_before not_after issuer fingerprint first_seen_at last_seen_at
  site_fetches: id site_uid target url fetched_at http_status final_url body url_count error is_baseline
  alerts: alert_key site_uid kind detector severity state first_seen_at last_seen_at opened_at cleared_at
    occurrence evidence_json updated_at
  alert_detector_runs: site_uid detector status reason evaluated_at ran_at quiet_json
  alert_events: id site_uid alert_key kind event severity occurrence at data_json
  alert_deliveries: id channel purpose alert_key occurrence site_uid outcome reason at
  visibility_observations: id site_uid batch_id sample_index engine source prompt location_code mentioned
    cited matched_entities_json citations_json competitors_json answer_blob_sha256 task_id observed_at
  directory_profiles: id site_uid directory_name profile_url http_status nap_match rating review_count
    verified_at notes
  report_exports: id site_uid format title file_path blob_sha256 window_days publish_target published_url
    metadata_json created_at pdf_path pdf_saved_at
  publish_targets: id name kind config_json enabled created_at updated_at
  scheduled_url_inspections: id site_uid work_order_id urls_json due_at status result_json error_message
    created_at updated_at
`;

test('every table has its columns in their lasting order', () => {
  const columns = new Map<string, string[]>();
  for (const table of tablesOf(workspaceOfVersion())) columns.set(table.name, table.columns);
  const expected = COLUMNS.trim().split(/\n {2}(?=\S)/);
  expect(columns.size).toBe(expected.length);
  for (const line of expected) {
    const [table, list] = line.split(': ') as [string, string];
    expect(columns.get(table), table).toEqual(list.split(/\s+/));
  }
});

/** Changes of a table's one good row. */
const REFUSED: Record<string, string[]> = {
  sites: [
    `client_group = 'friend'`,
    `cadence_mode = 'weekly'`,
    `publish_policy = 'ftp'`,
    `tags_json = '[broken'`,
    'monthly_budget_micros = -1',
    `time_zone = ''`,
    `time_zone = 'Australia/Perth '`,
    `time_zone = 'Australia.Perth'`,
    `time_zone = '${'A'.repeat(65)}'`,
  ],
  site_service_terms: ['position = -1', `term = '${'x'.repeat(121)}'`],
  owner_holidays: [
    `holiday_date = '2032-03-03'`,
    `holiday_date = '2031-02-30'`,
    `holiday_date = '2031-3-03'`,
    `holiday_date = 'Monday'`,
    `year = 1999, holiday_date = '1999-03-03'`,
  ],
  rank_observations: ['reused_from_cache = 2'],
  ga4_daily: ['reported = 0', `gbp_sessions_status = 'unknown'`, 'gbp_sessions_status = NULL'],
  ga4_organic_items: [
    'sessions = 0, engaged_sessions = 0',
    'engaged_sessions = sessions + 1',
    `item = ''`,
    `item = '${'x'.repeat(241)}'`,
    `date = 'a day without a breakdown'`,
  ],
  site_releases: [`verdict = 'great'`],
  release_proposals: ['tag_name = NULL', 'commit_count = 0'],
  page_content_hashes: [`internal_links_json = '{}'`, `internal_links_json = '[broken'`],
  timeline_annotations: [`text = ''`, `text = '${'x'.repeat(281)}'`, 'client_visible = 2'],
  work_orders: ['status = NULL', `status = 'paused'`, `scope_json = '{}'`],
  work_order_verification: [`kind = 'investigation'`, 'release_id = NULL', `evidence_json = '[]'`],
  inbox_decisions: ['snoozed_until = NULL', `decision = 'dismissed'`, `severity = 'low'`],
  crawl_findings: [`severity = 'urgent'`],
  site_checks: ['http_status = NULL'],
  alerts: ['cleared_at = NULL', `state = 'open'`, 'occurrence = 0'],
  alert_deliveries: ['alert_key = NULL', 'occurrence = NULL'],
  visibility_observations: [`engine = 'copilot'`, `source = 'guess'`],
  report_exports: [`format = 'docx'`],
  publish_targets: ['enabled = 2', `kind = 'ftp'`],
};

const ACCEPTED: Record<string, string[]> = {
  sites: ['monthly_budget_micros = NULL', 'monthly_budget_micros = 0', 'time_zone = NULL'],
  rank_observations: ['reused_from_cache = NULL'],
  ga4_daily: [
    `reported = 0, sessions = NULL, engaged_sessions = NULL, key_events_raw = NULL, organic_sessions = NULL,
     ai_assistant_sessions = NULL, gbp_sessions = NULL, ai_assistant_source_sessions = 3`,
  ],
  site_releases: ['verdict = NULL'],
  release_proposals: [`grouping = 'day', tag_name = NULL`],
  page_content_hashes: ['internal_links_json = NULL'],
  timeline_annotations: [`text = '${'x'.repeat(280)}'`],
  work_orders: [`scope_json = '[]'`, 'scope_json = NULL'],
  crawl_findings: [`finding_kind = 'a kind of tomorrow'`],
  site_checks: [`outcome = 'timeout', http_status = NULL`],
};

test('values that no reader could make sense of are refused', () => {
  const db = workspaceOfVersion();
  for (const [table, changes] of Object.entries(REFUSED)) {
    for (const change of changes) {
      expect(() => db.exec(`UPDATE ${table} SET ${change}`), `${table}: ${change}`).toThrow(
        'constraint failed',
      );
    }
  }
  for (const [table, changes] of Object.entries(ACCEPTED)) {
    for (const change of changes) expect(run(db, `UPDATE ${table} SET ${change}`), change).toBe(1);
  }
});

test('what there may be only one of stays alone', () => {
  const db = workspaceOfVersion();
  const other = { site_uid: 'other' };
  const cases: [table: string, row: Record<string, SQLInputValue>, outcome: 'refused' | 'kept'][] = [
    ['sites', { ...other, slug: 'other' }, 'refused'],
    ['sites', { ...other, domain: 'other.example' }, 'refused'],
    ['sites', { ...other, slug: 'other', domain: 'other.example' }, 'kept'],
    ['metric_observations', { id: 1 }, 'refused'],
    ['metric_observations', { id: 1, dimension_key: 'mobile' }, 'kept'],
    ['verified_facts', { id: 'same key' }, 'refused'],
    ['lead_receipts', { id: 'synced twice' }, 'refused'],
    ['lead_receipts', { id: 'of another site', ...other }, 'kept'],
    ['lead_receipts', { id: 'typed in', external_id: null }, 'kept'],
    ['lead_receipts', { id: 'also typed in', external_id: null }, 'kept'],
    ['playbook_addenda', { id: 'same site' }, 'refused'],
    ['playbook_addenda', { id: 'every site', site_uid: null }, 'kept'],
    ['playbook_addenda', { id: 'every site again', site_uid: null }, 'refused'],
    ['alert_deliveries', { id: 1 }, 'refused'],
    ['alert_deliveries', { id: 1, occurrence: 1 }, 'kept'],
    ['alert_deliveries', { id: 2, channel: 'desktop' }, 'kept'],
    ['alert_deliveries', { id: 3, purpose: 'digest' }, 'kept'],
    ['alert_deliveries', { id: 4, purpose: 'digest' }, 'kept'],
    ['directory_profiles', { id: 'same directory' }, 'refused'],
    ['directory_profiles', { id: 'of another site', ...other }, 'kept'],
    ['publish_targets', { id: 'same name' }, 'refused'],
  ];
  for (const [table, changes, outcome] of cases) {
    const row = { ...get<Record<string, SQLInputValue>>(db, `SELECT * FROM ${table} LIMIT 1`), ...changes };
    const insert = () =>
      run(db, `INSERT INTO ${table} VALUES (${Object.keys(row).map((name) => `:${name}`)})`, row);
    const shown = `${table} ${JSON.stringify(changes)}`;
    if (outcome === 'kept') expect(insert(), shown).toBe(1);
    else expect(insert, shown).toThrow('UNIQUE constraint failed');
  }
});

test.each([
  { deleted: 'site_locations', emptied: [], detached: ['tracked_targets.location_id'] },
  { deleted: 'tracked_targets', emptied: [], detached: ['rank_observations.target_id'] },
  {
    deleted: 'collection_runs',
    emptied: [],
    detached: ['crawl_findings.run_id', 'ga4_daily.run_id', 'metric_observations.run_id'],
  },
  { deleted: 'ga4_daily', emptied: ['ga4_organic_days', 'ga4_organic_items'], detached: [] },
  { deleted: 'site_releases', emptied: ['work_order_verification'], detached: ['work_orders.release_id'] },
  {
    deleted: 'work_orders',
    emptied: ['work_order_verification'],
    detached: ['scheduled_url_inspections.work_order_id'],
  },
])('deleting from $deleted takes along only what means nothing without it', (expected) => {
  const db = workspaceOfVersion();
  db.exec(`DELETE FROM ${expected.deleted}`);
  const tables = tablesOf(db).filter(({ name }) => name !== expected.deleted);
  const rows = tables.map(({ name }) => ({ name, row: get<object>(db, `SELECT * FROM ${name}`) }));
  expect(rows.filter(({ row }) => !row).map(({ name }) => name)).toEqual(expected.emptied);
  expect(
    rows.flatMap(({ name, row }) =>
      Object.entries(row ?? {}).flatMap(([column, value]) => (value === null ? [`${name}.${column}`] : [])),
    ),
  ).toEqual(expected.detached);
});

test('a deleted site leaves only what belongs to the whole workspace, and the record of what was done', () => {
  const db = workspaceOfVersion();
  db.exec('DELETE FROM sites');
  const left = tablesOf(db).filter(({ name }) => get(db, `SELECT 1 FROM ${name}`));
  expect(left.map(({ name }) => name)).toEqual([
    'agent_activity_events',
    'alert_deliveries',
    'network_probes',
    'operation_receipt',
    'owner_holidays',
    'publish_targets',
    'schema_version',
    'workspace_meta',
  ]);
  expect(get(db, 'SELECT site_uid FROM agent_activity_events')).toEqual({ site_uid: null });
});

function tablesOf(db: DatabaseSync): { name: string; columns: string[] }[] {
  return all<{ name: string; columns: string }>(
    db,
    `SELECT tables.name, group_concat(columns.name ORDER BY cid) AS columns
     FROM pragma_table_list AS tables JOIN pragma_table_info(tables.name) AS columns
     WHERE tables.type = 'table' AND tables.name NOT LIKE 'sqlite\\_%' ESCAPE '\\'
     GROUP BY tables.name ORDER BY tables.name`,
  ).map(({ name, columns }) => ({ name, columns: columns.split(',') }));
}
