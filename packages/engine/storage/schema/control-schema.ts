import type { SchemaDefinition } from '../schema-definition.ts';

/** Version 2, frozen: files from before versions were kept are adopted by running it over them. */
export const CONTROL_BASELINE_SQL = `
  CREATE TABLE IF NOT EXISTS schema_version (version INTEGER NOT NULL PRIMARY KEY) STRICT;

  CREATE TABLE IF NOT EXISTS workspace_authority (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    workspace_id TEXT NOT NULL,
    active_generation_id TEXT NOT NULL,
    service_epoch INTEGER NOT NULL,
    owner_verifier TEXT NOT NULL,
    created_at TEXT NOT NULL
  ) STRICT;

  CREATE TABLE IF NOT EXISTS agent_profile (
    profile_id TEXT PRIMARY KEY,
    name TEXT NOT NULL UNIQUE,
    verifier TEXT NOT NULL,
    grants_json TEXT NOT NULL CHECK (json_valid(grants_json)),
    revoked_at TEXT,
    created_at TEXT NOT NULL
  ) STRICT;

  CREATE TABLE IF NOT EXISTS service_config (
    key TEXT PRIMARY KEY,
    value TEXT NOT NULL,
    updated_at TEXT NOT NULL
  ) STRICT;

  CREATE TABLE IF NOT EXISTS generation_transition (
    transition_id TEXT PRIMARY KEY,
    kind TEXT NOT NULL CHECK (kind IN ('migration', 'restore', 'rollback')),
    source_generation_id TEXT NOT NULL,
    target_generation_id TEXT NOT NULL,
    phase TEXT NOT NULL CHECK (phase IN ('staged', 'validated', 'confirmed', 'switched', 'complete', 'failed')),
    source_schema INTEGER NOT NULL,
    target_schema INTEGER NOT NULL,
    target_sha256 TEXT,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    error_class TEXT
  ) STRICT;

  CREATE TABLE IF NOT EXISTS request_counter (
    day_utc TEXT NOT NULL,
    actor_id TEXT NOT NULL,
    bucket TEXT NOT NULL,
    dispatched INTEGER NOT NULL CHECK (dispatched >= 0),
    PRIMARY KEY (day_utc, actor_id, bucket)
  ) STRICT;

  CREATE TABLE IF NOT EXISTS purge_tombstone (
    tombstone_id TEXT PRIMARY KEY,
    workspace_id TEXT NOT NULL,
    target_kind TEXT NOT NULL CHECK (target_kind IN ('generation', 'blob', 'site', 'backup')),
    target_id TEXT NOT NULL,
    identity_sha256 TEXT,
    purged_at TEXT NOT NULL,
    actor_id TEXT NOT NULL DEFAULT 'system',
    manifest_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(manifest_json))
  ) STRICT;
  CREATE INDEX IF NOT EXISTS idx_purge_tombstone_ws ON purge_tombstone (workspace_id, purged_at DESC);

  CREATE TABLE IF NOT EXISTS backup_verification (
    verification_id TEXT PRIMARY KEY,
    workspace_id TEXT NOT NULL,
    kind TEXT NOT NULL CHECK (kind IN ('export', 'verify', 'restore')),
    archive_name TEXT NOT NULL,
    archive_sha256 TEXT NOT NULL,
    manifest_sha256 TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('ok', 'failed')),
    detail_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(detail_json)),
    verified_at TEXT NOT NULL
  ) STRICT;
  CREATE INDEX IF NOT EXISTS idx_backup_verification_ws ON backup_verification (workspace_id, verified_at DESC);
`;

const JOBS_SQL = `
  CREATE TABLE jobs (
    id TEXT PRIMARY KEY,
    kind TEXT NOT NULL,
    site_uid TEXT,
    site_slug TEXT,
    state TEXT NOT NULL
      CHECK (state IN ('queued', 'running', 'succeeded', 'failed', 'cancelled', 'interrupted')),
    actor TEXT NOT NULL,
    idempotency_key TEXT,
    params_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(params_json)),
    cursor_json TEXT CHECK (cursor_json IS NULL OR json_valid(cursor_json)),
    result_json TEXT CHECK (result_json IS NULL OR json_valid(result_json)),
    error_code TEXT,
    error_message TEXT,
    error_next TEXT,
    progress_done INTEGER CHECK (progress_done >= 0),
    progress_total INTEGER CHECK (progress_total >= 0),
    progress_label TEXT,
    attempts INTEGER NOT NULL DEFAULT 0 CHECK (attempts >= 0),
    cancel_requested INTEGER NOT NULL DEFAULT 0 CHECK (cancel_requested IN (0, 1)),
    runner_id TEXT,
    parent_job_id TEXT REFERENCES jobs (id) ON DELETE SET NULL,
    created_at TEXT NOT NULL,
    started_at TEXT,
    finished_at TEXT,
    heartbeat_at TEXT,
    updated_at TEXT NOT NULL
  ) STRICT;
  CREATE UNIQUE INDEX idx_jobs_active_idempotency ON jobs (kind, ifnull(site_uid, ''), idempotency_key)
    WHERE idempotency_key IS NOT NULL AND state IN ('queued', 'running');
  CREATE INDEX idx_jobs_state ON jobs (state, created_at);
  CREATE INDEX idx_jobs_site ON jobs (site_uid, created_at DESC);
  CREATE INDEX idx_jobs_created ON jobs (created_at DESC, id DESC);
`;

const WORK_ORDER_AGENTS_SQL = `
  CREATE TABLE work_order_leases (
    work_order_id TEXT PRIMARY KEY,
    site_uid TEXT NOT NULL,
    token_id TEXT,
    holder TEXT NOT NULL,
    base_ref TEXT,
    base_commit TEXT,
    leased_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  ) STRICT;

  CREATE TABLE work_order_events (
    id TEXT PRIMARY KEY,
    work_order_id TEXT NOT NULL,
    site_uid TEXT NOT NULL,
    kind TEXT NOT NULL
      CHECK (kind IN ('ask', 'answer', 'attach_pr', 'cancel', 'lease', 'release', 'submit')),
    actor TEXT NOT NULL,
    body_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(body_json)),
    created_at TEXT NOT NULL,
    resolved_at TEXT,
    resolved_by TEXT
  ) STRICT;
  CREATE INDEX idx_work_order_events_order ON work_order_events (work_order_id, created_at);
  CREATE INDEX idx_work_order_events_open_asks ON work_order_events (created_at)
    WHERE kind = 'ask' AND resolved_at IS NULL;

  CREATE TABLE work_order_submissions (
    id TEXT PRIMARY KEY,
    work_order_id TEXT NOT NULL,
    site_uid TEXT NOT NULL,
    token_id TEXT,
    actor TEXT NOT NULL,
    base_commit TEXT,
    head_commit TEXT,
    branch_name TEXT,
    summary TEXT,
    changed_files_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(changed_files_json)),
    out_of_scope_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(out_of_scope_json)),
    status TEXT NOT NULL
      CHECK (status IN ('refused', 'queued', 'running', 'finished', 'failed', 'cancelled')),
    job_id TEXT,
    result_json TEXT CHECK (result_json IS NULL OR json_valid(result_json)),
    created_at TEXT NOT NULL,
    finished_at TEXT
  ) STRICT;
  CREATE INDEX idx_work_order_submissions_order ON work_order_submissions (work_order_id, created_at DESC);

  CREATE TABLE site_verification (
    site_uid TEXT PRIMARY KEY,
    local_build INTEGER NOT NULL DEFAULT 0 CHECK (local_build IN (0, 1)),
    scripts_json TEXT NOT NULL DEFAULT '["check","build"]' CHECK (json_valid(scripts_json)),
    timeout_ms INTEGER NOT NULL DEFAULT 300000 CHECK (timeout_ms > 0),
    env_allowlist_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(env_allowlist_json)),
    base_branch TEXT,
    ci_provider TEXT CHECK (ci_provider = 'github_checks'),
    ci_repo TEXT,
    ci_checks_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(ci_checks_json)),
    updated_at TEXT NOT NULL
  ) STRICT;

  DELETE FROM service_config WHERE key IN ('security.policy_seal', 'dfs.spend_caps');
`;

/** The root of a workspace, control.db: whose it is, which generation is active, and who may act on it. */
export const CONTROL_SCHEMA_DEFINITION: SchemaDefinition = {
  store: 'control',
  baselineVersion: 2,
  oldestAdoptableVersion: 0,
  baseline: (db) => db.exec(CONTROL_BASELINE_SQL),
  steps: [
    {
      version: 3,
      name: 'add jobs (durable background work: state, progress, heartbeat, cursor, idempotency)',
      up: (db) => db.exec(JOBS_SQL),
    },
    {
      version: 4,
      name: 'add Work Order agent state (token-bound leases, events, submissions) and site build verification',
      up: (db) => db.exec(WORK_ORDER_AGENTS_SQL),
    },
    {
      version: 5,
      name: 'drop request_counter (never had a caller)',
      up: (db) => db.exec('DROP TABLE request_counter'),
    },
  ],
  derived: [],
};
