-- dfs.db as version 1 left it, with a row in every table.
PRAGMA application_id = 1145916484;

CREATE TABLE schema_version (
  version INTEGER NOT NULL PRIMARY KEY
) STRICT;
CREATE TABLE dfs_cache (
  cache_key TEXT NOT NULL PRIMARY KEY,
  namespace TEXT NOT NULL,
  endpoint TEXT NOT NULL,
  params_json TEXT NOT NULL CHECK (json_valid(params_json)),
  response_json TEXT NOT NULL CHECK (json_valid(response_json)),
  cost_micros INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  expires_at TEXT NOT NULL
) STRICT;
CREATE INDEX idx_dfs_cache_expires ON dfs_cache (expires_at);
CREATE TABLE dfs_keyword_metrics (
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
CREATE TABLE dfs_keyword_sites (
  keyword_norm TEXT NOT NULL,
  location_code INTEGER NOT NULL,
  language_code TEXT NOT NULL DEFAULT 'en',
  site_uid TEXT NOT NULL,
  tagged_at TEXT NOT NULL,
  PRIMARY KEY (keyword_norm, location_code, language_code, site_uid)
) STRICT;
CREATE TABLE dfs_pending_tasks (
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
CREATE INDEX idx_dfs_pending_status ON dfs_pending_tasks (status, receipt_expires_at);
CREATE TABLE dfs_spend_ledger (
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
CREATE INDEX idx_ledger_day ON dfs_spend_ledger (day_utc, status);
CREATE INDEX idx_ledger_site_month ON dfs_spend_ledger (site_uid, month_utc, status);

INSERT INTO dfs_cache VALUES
  ('key-1', 'serp_organic', '/v3/serp', '{"depth":10}', '{"items":[]}', 2000, '2026-03-01T00:00:00Z', '2026-03-08T00:00:00Z');
INSERT INTO dfs_keyword_metrics VALUES
  ('plumber perth', 2036, 'en', 2900, 23, 14.2, 'transactional', 0, 'key-2', '2026-03-01T00:00:00Z', '2026-04-30T00:00:00Z');
INSERT INTO dfs_keyword_sites VALUES ('plumber perth', 2036, 'en', 'site-1', '2026-03-01T00:00:00Z');
INSERT INTO dfs_pending_tasks VALUES
  ('key-3', 2, 'site-1', 'serp_maps', 'task-1', '/post', '/get', '{"depth":20}', '2026-03-01T00:00:00Z',
   '2026-03-31T00:00:00Z', 600, 500, 'failed', 9, 'no luck');
INSERT INTO dfs_spend_ledger VALUES
  (7, '2026-03-01T00:00:00Z', '2026-03-01', '2026-03', 'site-1', 'serp', '/v3/serp', 'key-1', 'task-1', 600, 500,
   'settled', 'paid');

INSERT INTO schema_version VALUES (1);
PRAGMA user_version = 1;
