import type { SchemaStep } from '../../schema-definition.ts';

export const STEP_5: SchemaStep = {
  version: 5,
  name: 'add alert inputs (site checks, network probes, certificates, fetches) and alert state (alerts, detector runs, events, deliveries)',
  up: (db) =>
    db.exec(`
      CREATE TABLE site_checks (
        id INTEGER PRIMARY KEY,
        site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
        checked_at TEXT NOT NULL,
        vantage TEXT NOT NULL,
        outcome TEXT NOT NULL CHECK (
          outcome IN (
            'ok', 'http_status', 'timeout', 'dns_failure', 'tls_failure', 'connection_failure',
            'too_many_redirects', 'network_error', 'blocked_by_guard'
          )
        ),
        http_status INTEGER,
        elapsed_ms INTEGER,
        final_url TEXT,
        detail TEXT,
        after_wake INTEGER NOT NULL DEFAULT 0 CHECK (after_wake IN (0, 1)),
        CHECK (outcome <> 'http_status' OR http_status IS NOT NULL)
      ) STRICT;
      CREATE INDEX idx_site_checks_site_time ON site_checks (site_uid, checked_at);
      CREATE INDEX idx_site_checks_time ON site_checks (checked_at);

      CREATE TABLE network_probes (
        id INTEGER PRIMARY KEY,
        checked_at TEXT NOT NULL,
        vantage TEXT NOT NULL,
        ok INTEGER NOT NULL CHECK (ok IN (0, 1)),
        detail TEXT
      ) STRICT;
      CREATE INDEX idx_network_probes_time ON network_probes (checked_at);

      CREATE TABLE site_certificates (
        site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
        host TEXT NOT NULL,
        not_before TEXT,
        not_after TEXT NOT NULL,
        issuer TEXT,
        fingerprint TEXT,
        first_seen_at TEXT NOT NULL,
        last_seen_at TEXT NOT NULL,
        PRIMARY KEY (site_uid, host)
      ) STRICT;

      CREATE TABLE site_fetches (
        id INTEGER PRIMARY KEY,
        site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
        target TEXT NOT NULL CHECK (target IN ('robots', 'sitemap', 'url')),
        url TEXT NOT NULL,
        fetched_at TEXT NOT NULL,
        http_status INTEGER,
        final_url TEXT,
        body TEXT,
        url_count INTEGER,
        error TEXT,
        is_baseline INTEGER NOT NULL DEFAULT 0 CHECK (is_baseline IN (0, 1))
      ) STRICT;
      CREATE INDEX idx_site_fetches_site_target ON site_fetches (site_uid, target, url, fetched_at);

      CREATE TABLE alerts (
        alert_key TEXT PRIMARY KEY,
        site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
        kind TEXT NOT NULL,
        detector TEXT NOT NULL,
        severity TEXT NOT NULL CHECK (severity IN ('high', 'medium', 'low', 'info')),
        state TEXT NOT NULL CHECK (state IN ('open', 'cleared')),
        first_seen_at TEXT NOT NULL,
        last_seen_at TEXT NOT NULL,
        opened_at TEXT NOT NULL,
        cleared_at TEXT,
        occurrence INTEGER NOT NULL DEFAULT 1 CHECK (occurrence >= 1),
        evidence_json TEXT NOT NULL,
        updated_at TEXT NOT NULL,
        CHECK ((state = 'cleared') = (cleared_at IS NOT NULL))
      ) STRICT;
      CREATE INDEX idx_alerts_site_state ON alerts (site_uid, state);

      CREATE TABLE alert_detector_runs (
        site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
        detector TEXT NOT NULL,
        status TEXT NOT NULL CHECK (status IN ('ran', 'cannot_run', 'failed')),
        reason TEXT,
        evaluated_at TEXT,
        ran_at TEXT NOT NULL,
        quiet_json TEXT NOT NULL DEFAULT '[]',
        PRIMARY KEY (site_uid, detector)
      ) STRICT;

      CREATE TABLE alert_events (
        id INTEGER PRIMARY KEY,
        site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
        alert_key TEXT NOT NULL,
        kind TEXT NOT NULL,
        event TEXT NOT NULL CHECK (event IN ('opened', 'worsened', 'cleared', 'returned', 'recovered')),
        severity TEXT NOT NULL CHECK (severity IN ('high', 'medium', 'low', 'info')),
        occurrence INTEGER NOT NULL,
        at TEXT NOT NULL,
        data_json TEXT NOT NULL DEFAULT '{}'
      ) STRICT;
      CREATE INDEX idx_alert_events_site_at ON alert_events (site_uid, at);
      CREATE INDEX idx_alert_events_at ON alert_events (at);

      CREATE TABLE alert_deliveries (
        id INTEGER PRIMARY KEY,
        channel TEXT NOT NULL CHECK (channel IN ('desktop', 'webhook')),
        purpose TEXT NOT NULL CHECK (purpose IN ('alert', 'digest', 'test')),
        alert_key TEXT,
        occurrence INTEGER,
        site_uid TEXT REFERENCES sites (site_uid) ON DELETE SET NULL,
        outcome TEXT NOT NULL CHECK (outcome IN ('queued', 'sent', 'grouped', 'failed', 'not_supported')),
        reason TEXT,
        at TEXT NOT NULL,
        CHECK (purpose <> 'alert' OR (alert_key IS NOT NULL AND occurrence IS NOT NULL))
      ) STRICT;
      -- No occurrence is sent twice on one channel.
      CREATE UNIQUE INDEX idx_alert_deliveries_once
        ON alert_deliveries (channel, alert_key, occurrence) WHERE purpose = 'alert';
      CREATE INDEX idx_alert_deliveries_at ON alert_deliveries (channel, purpose, at);
    `),
};
