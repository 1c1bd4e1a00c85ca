/*
 * Holds the workspace tables as one SQL text and applies them to a database, whether it is new or
 * already has some of them. Most tables hang off sites through site_uid and lose their rows when
 * the site is deleted, but agent_activity_events keeps its rows with a NULL site.
 * operation_receipt and publish_targets belong to no site at all. The function runs the text
 * first, then adds a column that an older lead_receipts may lack, and last builds the index that
 * needs this column.
 */
import type { DatabaseSync } from 'node:sqlite';
import { get } from '../../query.ts';

/** Version 2 of the workspace. Frozen, since files in use hold these tables: any change is a new numbered step. */
export const WORKSPACE_BASELINE_SQL = `
CREATE TABLE IF NOT EXISTS schema_version (
  version INTEGER PRIMARY KEY
) STRICT;

CREATE TABLE IF NOT EXISTS workspace_meta (
  key TEXT PRIMARY KEY,
  value TEXT NOT NULL
) STRICT;

CREATE TABLE IF NOT EXISTS sites (
  site_uid TEXT PRIMARY KEY,
  slug TEXT NOT NULL UNIQUE,
  name TEXT NOT NULL,
  client_group TEXT NOT NULL DEFAULT 'own_app'
    CHECK (client_group IN ('own_agency', 'local_client', 'own_app', 'prospect', 'custom')),
  tags_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(tags_json)),
  domain TEXT NOT NULL UNIQUE,
  url TEXT NOT NULL,
  sitemap_url TEXT,
  legacy_folder TEXT,
  prospect_expires_at TEXT,
  has_gbp INTEGER NOT NULL DEFAULT 0,
  has_local_grid INTEGER NOT NULL DEFAULT 0,
  has_repo INTEGER NOT NULL DEFAULT 0,
  app_store_id TEXT,
  linked_aso_slug TEXT,
  cadence_mode TEXT NOT NULL DEFAULT 'sprint_and_hold'
    CHECK (cadence_mode IN ('sprint_and_hold', 'continuous', 'prospect_only')),
  repo_path TEXT,
  app_subdir TEXT,
  framework TEXT,
  publish_policy TEXT NOT NULL DEFAULT 'pull-request'
    CHECK (publish_policy IN ('pull-request', 'git-push', 'local', 'brief-only')),
  build_config_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(build_config_json)),
  gsc_property TEXT,
  ga4_property_id TEXT,
  bing_site_url TEXT,
  cloudflare_zone_id TEXT,
  country_code TEXT,
  default_location_code INTEGER NOT NULL DEFAULT 2036,
  language_code TEXT NOT NULL DEFAULT 'en',
  brand_exclude_regex TEXT,
  brand_exclude_flags TEXT NOT NULL DEFAULT 'i',
  key_events_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(key_events_json)),
  gsc_segmentation_json TEXT CHECK (json_valid(gsc_segmentation_json)),
  gsc_ruleset_hash TEXT,
  monthly_budget_micros INTEGER NOT NULL DEFAULT 2000000,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;

CREATE TABLE IF NOT EXISTS site_locations (
  id TEXT PRIMARY KEY,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  label TEXT NOT NULL,
  gbp_cid TEXT,
  gbp_place_id TEXT,
  gbp_resource_name TEXT,
  gbp_utm_campaign TEXT,
  is_sab_hidden_address INTEGER NOT NULL DEFAULT 0,
  center_lat REAL,
  center_lng REAL,
  grid_size INTEGER NOT NULL DEFAULT 7,
  grid_radius_km REAL NOT NULL DEFAULT 10.0,
  service_areas_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(service_areas_json)),
  active INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS idx_site_locations_site ON site_locations (site_uid, active);

CREATE TABLE IF NOT EXISTS tracked_targets (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  target_key TEXT NOT NULL UNIQUE,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  location_id TEXT REFERENCES site_locations (id) ON DELETE SET NULL,
  kind TEXT NOT NULL
    CHECK (kind IN ('serp_google', 'serp_bing', 'maps_grid', 'maps_pin', 'ai_chatgpt', 'ai_gemini')),
  query_text TEXT NOT NULL,
  location_code INTEGER NOT NULL DEFAULT 0,
  location_name TEXT NOT NULL DEFAULT '',
  location_coordinate TEXT NOT NULL DEFAULT '',
  grid_row INTEGER,
  grid_col INTEGER,
  label TEXT NOT NULL DEFAULT '',
  load_aio INTEGER NOT NULL DEFAULT 0,
  force_web_search INTEGER NOT NULL DEFAULT 1,
  active INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS idx_tracked_targets_site ON tracked_targets (site_uid, kind, active);

CREATE TABLE IF NOT EXISTS collection_runs (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  run_kind TEXT NOT NULL CHECK (
    run_kind IN ('daily_free', 'gsc_backfill', 'full_audit', 'dfs_paid', 'prospect', 'canary', 'import')
  ),
  started_at TEXT NOT NULL,
  finished_at TEXT,
  status TEXT NOT NULL CHECK (status IN ('running', 'ok', 'partial', 'failed')),
  cost_micros INTEGER NOT NULL DEFAULT 0,
  summary_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(summary_json)),
  payload_blob_sha256 TEXT
) STRICT;
CREATE INDEX IF NOT EXISTS idx_runs_site_time ON collection_runs (site_uid, started_at);

CREATE TABLE IF NOT EXISTS metric_observations (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  observed_date TEXT NOT NULL,
  source TEXT NOT NULL,
  metric_key TEXT NOT NULL,
  dimension_key TEXT NOT NULL DEFAULT '',
  value_num REAL,
  value_text TEXT,
  provenance_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(provenance_json)),
  run_id INTEGER REFERENCES collection_runs (id) ON DELETE SET NULL,
  UNIQUE (site_uid, observed_date, source, metric_key, dimension_key)
) STRICT;
CREATE INDEX IF NOT EXISTS idx_metrics_site_key_date
  ON metric_observations (site_uid, metric_key, observed_date);

CREATE TABLE IF NOT EXISTS rank_observations (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  target_id INTEGER REFERENCES tracked_targets (id) ON DELETE SET NULL,
  observed_at TEXT NOT NULL,
  observed_date TEXT NOT NULL,
  kind TEXT NOT NULL CHECK (kind IN ('serp_google', 'serp_bing', 'local_pack', 'maps_pin')),
  query_text TEXT NOT NULL,
  location_label TEXT NOT NULL DEFAULT '',
  location_coordinate TEXT NOT NULL DEFAULT '',
  rank_pos INTEGER,
  matched_url TEXT,
  matched_cid TEXT,
  aio_present INTEGER,
  aio_cited INTEGER,
  own_rating REAL,
  own_reviews INTEGER,
  top3_competitors_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(top3_competitors_json)),
  dfs_cache_key TEXT,
  cost_micros INTEGER NOT NULL DEFAULT 0
) STRICT;
CREATE INDEX IF NOT EXISTS idx_ranks_site_date ON rank_observations (site_uid, kind, observed_date);
CREATE INDEX IF NOT EXISTS idx_ranks_target_date ON rank_observations (target_id, observed_date);

CREATE TABLE IF NOT EXISTS site_releases (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  release_date TEXT NOT NULL,
  label TEXT NOT NULL,
  commit_sha TEXT,
  detection_source TEXT NOT NULL DEFAULT 'manual'
    CHECK (detection_source IN ('manual', 'git_sync', 'pr_merge', 'content_diff')),
  issues_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(issues_json)),
  affected_prefixes_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(affected_prefixes_json)),
  post_crawl_read_date TEXT,
  freeze_active INTEGER NOT NULL DEFAULT 0,
  verdict TEXT CHECK (verdict IN ('worked', 'inconclusive', 'regressed', 'waiting_gsc_lag')),
  verdict_metrics_json TEXT CHECK (json_valid(verdict_metrics_json)),
  verdict_signed_at TEXT,
  notes TEXT
) STRICT;
CREATE INDEX IF NOT EXISTS idx_releases_site ON site_releases (site_uid, release_date);

CREATE TABLE IF NOT EXISTS page_content_hashes (
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  page_url TEXT NOT NULL,
  observed_at TEXT NOT NULL,
  http_status INTEGER NOT NULL,
  raw_html_sha256 TEXT NOT NULL,
  hydrated_text_sha256 TEXT,
  title TEXT,
  h1 TEXT,
  canonical_url TEXT,
  word_count INTEGER,
  PRIMARY KEY (site_uid, page_url, observed_at)
) STRICT;

CREATE TABLE IF NOT EXISTS verified_facts (
  id TEXT PRIMARY KEY,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  fact_key TEXT NOT NULL,
  value_json TEXT NOT NULL CHECK (json_valid(value_json)),
  source_kind TEXT NOT NULL
    CHECK (source_kind IN ('abr_lookup', 'licence_register', 'site_facts_file', 'owner_confirmed')),
  source_ref TEXT,
  verified_at TEXT NOT NULL,
  expires_at TEXT,
  UNIQUE (site_uid, fact_key)
) STRICT;

CREATE TABLE IF NOT EXISTS local_proof_items (
  id TEXT PRIMARY KEY,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  locality TEXT NOT NULL,
  postcode TEXT NOT NULL DEFAULT '',
  service_slug TEXT NOT NULL DEFAULT '',
  job_date TEXT NOT NULL,
  source TEXT NOT NULL DEFAULT 'manual' CHECK (
    source IN ('manual', 'generic_csv', 'servicem8_csv', 'tradify_csv', 'simpro_csv', 'gbp_review')
  ),
  summary TEXT NOT NULL,
  asset_path TEXT,
  review_excerpt TEXT,
  created_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS idx_proof_site_locality ON local_proof_items (site_uid, locality);

CREATE TABLE IF NOT EXISTS lead_receipts (
  id TEXT PRIMARY KEY,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  received_at TEXT NOT NULL,
  source_page TEXT,
  channel TEXT NOT NULL DEFAULT 'form' CHECK (channel IN ('form', 'phone_call', 'gbp_message', 'manual')),
  utm_source TEXT,
  utm_campaign TEXT,
  locality_hint TEXT,
  lead_reference TEXT,
  client_verdict TEXT NOT NULL DEFAULT 'pending'
    CHECK (client_verdict IN ('pending', 'won', 'lost', 'spam')),
  job_value_cents INTEGER,
  currency_code TEXT NOT NULL DEFAULT 'AUD',
  verdict_updated_at TEXT,
  external_id TEXT
) STRICT;
CREATE INDEX IF NOT EXISTS idx_leads_site_time ON lead_receipts (site_uid, received_at);

CREATE TABLE IF NOT EXISTS work_orders (
  id TEXT PRIMARY KEY,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  kind TEXT NOT NULL CHECK (
    kind IN (
      'page_refresh', 'local_suburb', 'local_service', 'consolidation_redirect', 'technical_repair',
      'app_landing', 'new_content'
    )
  ),
  title TEXT NOT NULL,
  priority_score INTEGER NOT NULL DEFAULT 0,
  playbook_slug TEXT NOT NULL,
  target_urls_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(target_urls_json)),
  redirect_rules_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(redirect_rules_json)),
  brief_md TEXT NOT NULL,
  facts_snapshot_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(facts_snapshot_json)),
  acceptance_checks_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(acceptance_checks_json)),
  status TEXT NOT NULL CHECK (
    status IN (
      'draft', 'ready', 'claimed', 'submitted', 'verifying', 'pr_open', 'merged', 'verified_live',
      'needs_input', 'held_freeze', 'abandoned', 'cancelled'
    )
  ),
  claimed_by_agent TEXT,
  claimed_at TEXT,
  lease_expires_at TEXT,
  branch_name TEXT,
  commit_sha TEXT,
  pr_url TEXT,
  claim_audit_json TEXT CHECK (json_valid(claim_audit_json)),
  canary_result_json TEXT CHECK (json_valid(canary_result_json)),
  url_inspection_json TEXT CHECK (json_valid(url_inspection_json)),
  release_id INTEGER REFERENCES site_releases (id) ON DELETE SET NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS idx_wo_site_status ON work_orders (site_uid, status);

CREATE TABLE IF NOT EXISTS visibility_observations (
  id TEXT PRIMARY KEY,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  batch_id TEXT NOT NULL,
  sample_index INTEGER NOT NULL DEFAULT 1,
  engine TEXT NOT NULL
    CHECK (engine IN ('google_aio', 'chatgpt', 'gemini', 'claude', 'perplexity', 'google_ai_mode')),
  source TEXT NOT NULL CHECK (source IN ('dfs_serp', 'dfs_llm_scraper', 'manual')),
  prompt TEXT NOT NULL,
  location_code INTEGER,
  mentioned INTEGER,
  cited INTEGER,
  matched_entities_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(matched_entities_json)),
  citations_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(citations_json)),
  competitors_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(competitors_json)),
  answer_blob_sha256 TEXT,
  task_id TEXT,
  observed_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS idx_vis_site_batch ON visibility_observations (site_uid, batch_id, engine);

CREATE TABLE IF NOT EXISTS operation_receipt (
  actor_id TEXT NOT NULL,
  operation TEXT NOT NULL,
  idempotency_key TEXT NOT NULL,
  request_hash TEXT NOT NULL,
  result_json TEXT NOT NULL CHECK (json_valid(result_json)),
  created_at TEXT NOT NULL,
  PRIMARY KEY (actor_id, operation, idempotency_key)
) STRICT;

CREATE TABLE IF NOT EXISTS crawl_findings (
  id TEXT PRIMARY KEY,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  run_id INTEGER REFERENCES collection_runs (id) ON DELETE SET NULL,
  page_url TEXT NOT NULL,
  finding_kind TEXT NOT NULL,
  severity TEXT NOT NULL CHECK (severity IN ('high', 'medium', 'low', 'info')),
  title TEXT NOT NULL,
  detail TEXT NOT NULL,
  evidence_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(evidence_json)),
  resolved_at TEXT,
  detected_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS idx_crawl_findings_site ON crawl_findings (site_uid, finding_kind, resolved_at);

CREATE TABLE IF NOT EXISTS directory_profiles (
  id TEXT PRIMARY KEY,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  directory_name TEXT NOT NULL,
  profile_url TEXT NOT NULL,
  http_status INTEGER,
  nap_match INTEGER,
  rating REAL,
  review_count INTEGER,
  verified_at TEXT,
  notes TEXT,
  UNIQUE (site_uid, directory_name)
) STRICT;
CREATE INDEX IF NOT EXISTS idx_directory_profiles_site ON directory_profiles (site_uid);

CREATE TABLE IF NOT EXISTS site_decisions (
  id TEXT PRIMARY KEY,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  category TEXT NOT NULL,
  title TEXT NOT NULL,
  rationale TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'active' CHECK (status IN ('active', 'superseded', 'rejected')),
  metadata_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(metadata_json)),
  decided_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS idx_site_decisions_site ON site_decisions (site_uid, status);

CREATE TABLE IF NOT EXISTS playbook_addenda (
  id TEXT PRIMARY KEY,
  site_uid TEXT REFERENCES sites (site_uid) ON DELETE CASCADE,
  playbook_slug TEXT NOT NULL,
  content_md TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX IF NOT EXISTS idx_playbook_addenda_scope
  ON playbook_addenda (coalesce(site_uid, ''), playbook_slug);

CREATE TABLE IF NOT EXISTS report_exports (
  id TEXT PRIMARY KEY,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  format TEXT NOT NULL CHECK (format IN ('html', 'pdf')),
  title TEXT NOT NULL,
  file_path TEXT,
  blob_sha256 TEXT,
  window_days INTEGER NOT NULL DEFAULT 28,
  publish_target TEXT,
  published_url TEXT,
  metadata_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(metadata_json)),
  created_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS idx_report_exports_site ON report_exports (site_uid, created_at);

CREATE TABLE IF NOT EXISTS agent_activity_events (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  actor_id TEXT NOT NULL,
  site_uid TEXT REFERENCES sites (site_uid) ON DELETE SET NULL,
  event_kind TEXT NOT NULL,
  tool_name TEXT,
  summary TEXT NOT NULL,
  payload_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(payload_json)),
  created_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS idx_agent_activity_time ON agent_activity_events (created_at DESC);

CREATE TABLE IF NOT EXISTS scheduled_url_inspections (
  id TEXT PRIMARY KEY,
  site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
  work_order_id TEXT REFERENCES work_orders (id) ON DELETE SET NULL,
  urls_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(urls_json)),
  due_at TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'pending' CHECK (status IN ('pending', 'completed', 'failed')),
  result_json TEXT CHECK (json_valid(result_json)),
  error_message TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS idx_sched_url_inspect_due ON scheduled_url_inspections (status, due_at);
CREATE INDEX IF NOT EXISTS idx_sched_url_inspect_site ON scheduled_url_inspections (site_uid, status);

CREATE TABLE IF NOT EXISTS publish_targets (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL UNIQUE,
  kind TEXT NOT NULL CHECK (kind IN ('cloudflare_pages', 'cloudflare_r2', 's3_compatible', 'sftp')),
  config_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(config_json)),
  enabled INTEGER NOT NULL DEFAULT 1 CHECK (enabled IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
`;

/**
 * Brings a database up to the baseline tables in three stages whose order matters: tables, missing
 * column, index on that column. It can be run again on its own result, because the SQL creates
 * just what is absent and the column is looked up before it is added. It opens no transaction, so
 * if a later statement fails, the earlier ones stay in place unless the caller has opened one and
 * rolls it back. It also puts no row into schema_version; that table is merely created, and
 * recording the version is up to the caller.
 */
export function applyWorkspaceBaseline(db: DatabaseSync): void {
  // IF NOT EXISTS goes by name alone: a table that exists is left with the columns it has, even if
  // the text lists more. Editing a table in the text would thus reach new files and not the old
  // ones. Indexes are stricter, as creating one fails when a column it names is absent. In the
  // text, ON DELETE SET NULL keeps history, so an observation outlives its run and a rank outlives
  // its target. The addenda index folds a NULL site_uid to a fixed value, because SQLite counts
  // NULLs as distinct and would otherwise admit several general addenda for one playbook.
  db.exec(WORKSPACE_BASELINE_SQL);
  // Version 1 kept enquiries without their id at the lead-capture service.
  if (!get(db, `SELECT 1 FROM pragma_table_info('lead_receipts') WHERE name = 'external_id'`)) {
    db.exec('ALTER TABLE lead_receipts ADD COLUMN external_id TEXT');
  }
  // This index stands apart from the baseline text because it names external_id: on an older file
  // it would fail before the column was added. It stops one enquiry from being stored twice for a
  // site: a second row with the same site_uid and external_id 'e1' is refused, while another site
  // may have its own 'e1'. Receipts without an id stay out of the index, so a site can hold many
  // of them. An upsert that relies on it has to repeat the condition external_id IS NOT NULL in
  // its ON CONFLICT target, or SQLite won't match the partial index.
  db.exec(`
    CREATE UNIQUE INDEX IF NOT EXISTS idx_leads_site_external
      ON lead_receipts (site_uid, external_id) WHERE external_id IS NOT NULL`);
}
