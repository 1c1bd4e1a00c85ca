-- What version 2 of dfs.db added to version 1.
CREATE TABLE dfs_dispatch_intents (
  intent_id TEXT NOT NULL PRIMARY KEY,
  job_id TEXT,
  site_uid TEXT,
  action TEXT NOT NULL CHECK (action IN ('serp', 'maps')),
  namespace TEXT NOT NULL CHECK (namespace IN ('serp_organic', 'serp_maps')),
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

INSERT INTO dfs_dispatch_intents VALUES
  ('intent-1', 'job-1', 'site-1', 'maps', 'serp_maps', 'queued', '/v3/maps', '{"entries":2}', '{"grid":5}', 1200, 7,
   'dispatched', 1100, 'sent', '2026-03-01T00:00:00Z', '2026-03-01T00:00:09Z');
INSERT INTO dfs_intent_entries VALUES
  ('intent-1', 0, 'key-3', 2, 600, '{"point":1}', 'submitted', '2026-03-02T00:00:00Z'),
  ('intent-1', 1, 'key-4', 1, 600, '{"point":2}', NULL, NULL);

INSERT INTO schema_version VALUES (2);
PRAGMA user_version = 2;
