import type { SchemaStep } from '../../schema-definition.ts';

export const STEP_4: SchemaStep = {
  version: 4,
  name: 'add inbox_decisions (dismiss and snooze by stable key); v_triage_inbox: stable keys, every kind, occurrence and focus',
  up: (db) =>
    db.exec(`
      CREATE TABLE inbox_decisions (
        entry_key TEXT PRIMARY KEY,
        site_uid TEXT REFERENCES sites (site_uid) ON DELETE CASCADE,
        kind TEXT NOT NULL,
        decision TEXT NOT NULL CHECK (decision IN ('dismissed', 'snoozed')),
        snoozed_until TEXT,
        severity TEXT NOT NULL CHECK (severity IN ('high', 'medium', 'info')),
        occurrence TEXT,
        decided_at TEXT NOT NULL,
        CHECK ((decision = 'snoozed') = (snoozed_until IS NOT NULL))
      ) STRICT;
      CREATE INDEX idx_inbox_decisions_site ON inbox_decisions (site_uid);
    `),
};
