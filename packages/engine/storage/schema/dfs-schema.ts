import type { DatabaseSync } from 'node:sqlite';
import type { SchemaDefinition } from '../schema-definition.ts';

export const DFS_SCHEMA_DEFINITION: SchemaDefinition = {
  store: 'dfs',
  baselineVersion: 1,
  oldestAdoptableVersion: 0,
  baseline: createBaseline,
  steps: [
    {
      version: 2,
      name: 'add dfs_dispatch_intents and dfs_intent_entries (paid SERP/Maps requests recorded before they are sent)',
      up: addDispatchIntents,
    },
    {
      version: 3,
      name: 'dfs_dispatch_intents: also AI visibility, keyword data and backlinks requests',
      up: widenDispatchIntents,
    },
  ],
  derived: [],
};

/** Version 1, frozen: files exist that were made by it. Whatever changes later is a step. */
function createBaseline(db: DatabaseSync): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS schema_version (
      version INTEGER NOT NULL PRIMARY KEY
    ) STRICT;

    CREATE TABLE IF NOT EXISTS dfs_cache (
      cache_key TEXT NOT NULL PRIMARY KEY,
      namespace TEXT NOT NULL,
      endpoint TEXT NOT NULL,
      params_json TEXT NOT NULL CHECK (json_valid(params_json)),
      response_json TEXT NOT NULL CHECK (json_valid(response_json)),
      cost_micros INTEGER NOT NULL DEFAULT 0,
      created_at TEXT NOT NULL,
      expires_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX IF NOT EXISTS idx_dfs_cache_expires ON dfs_cache (expires_at);

    CREATE TABLE IF NOT EXISTS dfs_keyword_metrics (
      keyword_norm TEXT NOT NULL,
      location_code INTEGER NOT NULL,
      language_code TEXT NOT NULL DEFAULT 'en',
      search_volume INTEGER,
      keyword_difficulty INTEGER,
      cpc REAL,
      main_intent TEXT,
      no_data INTEGER NOT NULL DEFAULT 0 CHECK (no_data IN (0, 1)),
      source_cache_key TEXT,
      updated_at TEXT NOT NULL,
      expires_at TEXT NOT NULL,
      PRIMARY KEY (keyword_norm, location_code, language_code),
      CHECK (no_data = 0 OR search_volume IS NULL)
    ) STRICT;

    CREATE TABLE IF NOT EXISTS dfs_keyword_sites (
      keyword_norm TEXT NOT NULL,
      location_code INTEGER NOT NULL,
      language_code TEXT NOT NULL DEFAULT 'en',
      site_uid TEXT NOT NULL,
      tagged_at TEXT NOT NULL,
      PRIMARY KEY (keyword_norm, location_code, language_code, site_uid)
    ) STRICT;

    CREATE TABLE IF NOT EXISTS dfs_pending_tasks (
      cache_key TEXT NOT NULL,
      sample_index INTEGER NOT NULL DEFAULT 1,
      site_uid TEXT,
      namespace TEXT NOT NULL,
      task_id TEXT NOT NULL UNIQUE,
      endpoint_post TEXT NOT NULL,
      endpoint_get TEXT NOT NULL,
      params_json TEXT NOT NULL CHECK (json_valid(params_json)),
      submitted_at TEXT NOT NULL,
      receipt_expires_at TEXT NOT NULL,
      estimated_micros INTEGER NOT NULL DEFAULT 0,
      actual_micros INTEGER NOT NULL DEFAULT 0,
      status TEXT NOT NULL CHECK (status IN ('submitted', 'ambiguous', 'completed', 'failed', 'expired')),
      ttl_days INTEGER NOT NULL DEFAULT 7,
      last_error TEXT,
      PRIMARY KEY (cache_key, sample_index)
    ) STRICT;
    CREATE INDEX IF NOT EXISTS idx_dfs_pending_status ON dfs_pending_tasks (status, receipt_expires_at);

    CREATE TABLE IF NOT EXISTS dfs_spend_ledger (
      id INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT,
      ts_utc TEXT NOT NULL,
      day_utc TEXT NOT NULL,
      month_utc TEXT NOT NULL,
      site_uid TEXT,
      command TEXT NOT NULL,
      endpoint TEXT NOT NULL,
      cache_key TEXT,
      task_id TEXT,
      estimated_micros INTEGER NOT NULL,
      actual_micros INTEGER NOT NULL DEFAULT 0,
      status TEXT NOT NULL
        CHECK (status IN ('reserved', 'settled', 'ambiguous', 'error', 'refused', 'imported')),
      note TEXT
    ) STRICT;
    CREATE INDEX IF NOT EXISTS idx_ledger_day ON dfs_spend_ledger (day_utc, status);
    CREATE INDEX IF NOT EXISTS idx_ledger_site_month ON dfs_spend_ledger (site_uid, month_utc, status);
  `);
}

function addDispatchIntents(db: DatabaseSync): void {
  createDispatchIntents(db, 'dfs_dispatch_intents', {
    actions: `'serp', 'maps'`,
    namespaces: `'serp_organic', 'serp_maps'`,
  });
  db.exec(`
    CREATE INDEX idx_dfs_intents_state ON dfs_dispatch_intents (state, created_at);

    CREATE TABLE dfs_intent_entries (
      intent_id TEXT NOT NULL REFERENCES dfs_dispatch_intents (intent_id) ON DELETE CASCADE,
      entry_index INTEGER NOT NULL,
      cache_key TEXT NOT NULL,
      sample_index INTEGER NOT NULL DEFAULT 1,
      estimated_micros INTEGER NOT NULL,
      context_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(context_json)),
      outcome TEXT CHECK (outcome IN ('fetched', 'submitted', 'rejected', 'ambiguous', 'released')),
      materialised_at TEXT,
      PRIMARY KEY (intent_id, entry_index)
    ) STRICT;
    CREATE INDEX idx_dfs_intent_entries_key ON dfs_intent_entries (cache_key, sample_index);
  `);
}

/** SQLite can't alter a CHECK, so the table is built anew. Its entries refer to it by name and stay as they are. */
function widenDispatchIntents(db: DatabaseSync): void {
  createDispatchIntents(db, 'dfs_dispatch_intents_new', {
    actions: `'serp', 'maps', 'llm_visibility', 'kw', 'backlinks'`,
    namespaces: `'serp_organic', 'serp_maps', 'llm_chatgpt', 'llm_gemini', 'kw_overview', 'backlinks_summary',
        'backlinks_ref_domains'`,
  });
  const columns = `intent_id, job_id, site_uid, action, namespace, mode, endpoint, intent_json, context_json,
    estimated_micros, ledger_id, state, actual_micros, note, created_at, updated_at`;
  db.exec(`
    INSERT INTO dfs_dispatch_intents_new (${columns}) SELECT ${columns} FROM dfs_dispatch_intents;
    DROP TABLE dfs_dispatch_intents;
    ALTER TABLE dfs_dispatch_intents_new RENAME TO dfs_dispatch_intents;
    CREATE INDEX idx_dfs_intents_state ON dfs_dispatch_intents (state, created_at);
  `);
}

/** The table of steps 2 and 3, which differ only in the values they allow. Frozen with them. */
function createDispatchIntents(
  db: DatabaseSync,
  table: string,
  allowed: { actions: string; namespaces: string },
): void {
  db.exec(`
    CREATE TABLE ${table} (
      intent_id TEXT NOT NULL PRIMARY KEY,
      job_id TEXT,
      site_uid TEXT,
      action TEXT NOT NULL CHECK (action IN (${allowed.actions})),
      namespace TEXT NOT NULL CHECK (namespace IN (${allowed.namespaces})),
      mode TEXT NOT NULL CHECK (mode IN ('live', 'queued')),
      endpoint TEXT NOT NULL,
      intent_json TEXT NOT NULL CHECK (json_valid(intent_json)),
      context_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(context_json)),
      estimated_micros INTEGER NOT NULL,
      ledger_id INTEGER,
      state TEXT NOT NULL CHECK (state IN ('planned', 'reserved', 'dispatched', 'released', 'reconciled')),
      actual_micros INTEGER,
      note TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;
  `);
}
