/*
 * Adds a table of evidence recorded for work orders, then brings existing releases and work orders
 * into line with it. Evidence goes when its site, work order or release is deleted.
 */
import type { SchemaStep } from '../../schema-definition.ts';

export const STEP_13: SchemaStep = {
  version: 13,
  name: 'retain original investigations, owner deployment confirmations and live page checks',
  // The last CHECK compares two truth values: an investigation must have no release, and a
  // deployment or live check must have one. The verdict reset touches just unsigned pull request
  // releases that a work order points to, so a signed verdict keeps its dates.
  up: (db) =>
    db.exec(`
      CREATE TABLE work_order_verification (
        id INTEGER PRIMARY KEY,
        site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
        work_order_id TEXT NOT NULL REFERENCES work_orders (id) ON DELETE CASCADE,
        kind TEXT NOT NULL CHECK (kind IN ('investigation', 'deployment', 'live')),
        release_id INTEGER REFERENCES site_releases (id) ON DELETE CASCADE,
        commit_sha TEXT,
        recorded_at TEXT NOT NULL,
        evidence_json TEXT NOT NULL
          CHECK (json_valid(evidence_json) AND json_type(evidence_json) = 'object'),
        CHECK ((kind = 'investigation') = (release_id IS NULL))
      ) STRICT;
      CREATE INDEX idx_verification_order ON work_order_verification (site_uid, work_order_id, kind, id);

      -- A verdict could be queued for a pull request before anyone confirmed that it was deployed.
      UPDATE site_releases SET verdict_ready_date = NULL, verdict_is_final = NULL
      WHERE detection_source = 'pr_merge'
        AND verdict_signed_at IS NULL
        AND id IN (SELECT release_id FROM work_orders);

      UPDATE work_orders SET commit_sha = NULL WHERE commit_sha = '';
      UPDATE site_releases SET commit_sha = NULL WHERE commit_sha = '' AND verdict_signed_at IS NULL;
    `),
};
