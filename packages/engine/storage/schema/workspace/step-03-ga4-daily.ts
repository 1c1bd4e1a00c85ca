import type { SchemaStep } from '../../schema-definition.ts';

export const STEP_3: SchemaStep = {
  version: 3,
  name: 'add ga4_daily, rank observation reuse columns, and re-key legacy PSI and GA4 metric rows',
  up: (db) =>
    db.exec(`
      CREATE TABLE ga4_daily (
        site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
        property_id TEXT NOT NULL,
        date TEXT NOT NULL,
        reported INTEGER NOT NULL CHECK (reported IN (0, 1)),
        sessions INTEGER,
        engaged_sessions INTEGER,
        key_events_raw INTEGER,
        organic_sessions INTEGER,
        ai_assistant_sessions INTEGER,
        ai_assistant_channel_sessions INTEGER,
        ai_assistant_source_sessions INTEGER,
        gbp_sessions INTEGER,
        gbp_sessions_status TEXT NOT NULL
          CHECK (gbp_sessions_status IN ('not_configured', 'no_tagged_traffic', 'measured')),
        gbp_utm_campaign TEXT,
        run_id INTEGER REFERENCES collection_runs (id) ON DELETE SET NULL,
        collected_at TEXT NOT NULL,
        PRIMARY KEY (site_uid, property_id, date),
        CHECK (
          reported = 1
          OR coalesce(
            sessions, engaged_sessions, key_events_raw, organic_sessions, ai_assistant_sessions, gbp_sessions
          ) IS NULL
        )
      ) STRICT;
      CREATE INDEX idx_ga4_daily_site_date ON ga4_daily (site_uid, date);

      ALTER TABLE rank_observations ADD COLUMN reused_from_cache INTEGER CHECK (reused_from_cache IN (0, 1));
      ALTER TABLE rank_observations ADD COLUMN data_observed_at TEXT;

      -- These mixed field and lab readings under one key.
      UPDATE metric_observations SET metric_key = 'legacy_' || metric_key
      WHERE source = 'psi'
        AND metric_key IN ('mobile_lcp_ms', 'mobile_inp_ms', 'mobile_cls', 'desktop_lcp_ms');

      -- These held the total of 28 days as the value of one.
      UPDATE metric_observations SET metric_key = 'legacy_28d_' || metric_key
      WHERE source = 'ga4'
        AND metric_key IN ('organic_sessions', 'ai_assistant_sessions', 'key_events_raw');
    `),
};
