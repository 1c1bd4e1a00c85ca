import { join } from 'node:path';
import type { DatabaseSync, SQLInputValue } from 'node:sqlite';
import { onTestFinished } from 'vitest';
import { migrateInPlace } from '#engine/storage/migrate.ts';
import { all, run } from '#engine/storage/query.ts';
import { WORKSPACE_SCHEMA_DEFINITION } from '#engine/storage/schema/workspace-schema.ts';
import { APPLICATION_IDS, openDatabase } from '#engine/storage/sqlite-file.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import { temporaryFolder } from './temporary-folder.ts';

/** A workspace file as a version left it, the present one unless given, with one row in every table. It goes when the test ends. */
export function workspaceOfVersion(version = Number.POSITIVE_INFINITY): DatabaseSync {
  const file = join(temporaryFolder(), 'workspace.db');
  const db = openDatabase(file, { applicationId: APPLICATION_IDS.workspace, create: true });
  onTestFinished(() => db.close());
  const steps = WORKSPACE_SCHEMA_DEFINITION.steps.filter((step) => step.version <= version);
  const view = { type: 'view', name: 'v_sites', sql: 'CREATE VIEW v_sites AS SELECT * FROM sites' } as const;
  migrateInPlace(db, { ...WORKSPACE_SCHEMA_DEFINITION, steps, derived: [view] }, { file });
  if (version === 1) {
    db.exec(`
      DROP INDEX idx_leads_site_external;
      ALTER TABLE lead_receipts DROP COLUMN external_id;
      UPDATE schema_version SET version = 1;
      PRAGMA user_version = 0`);
  }
  fillEveryTable(db);
  return db;
}

type Row = Record<string, SQLInputValue>;

/** Values of the columns that take only some. */
const CHOSEN: Record<string, Row> = {
  sites: {
    client_group: 'local_client',
    cadence_mode: 'continuous',
    publish_policy: 'git-push',
    time_zone: 'Australia/Perth',
  },
  tracked_targets: { kind: 'maps_grid' },
  collection_runs: { run_kind: 'full_audit', status: 'ok' },
  rank_observations: { kind: 'maps_pin', reused_from_cache: 1 },
  ga4_daily: { reported: 1, gbp_sessions_status: 'measured' },
  ga4_organic_days: { dimension: 'landingPage', truncated: 0 },
  ga4_organic_items: { sessions: 9, engaged_sessions: 4 },
  site_releases: { detection_source: 'git_sync', verdict: 'worked', verdict_is_final: 1 },
  release_proposals: { grouping: 'tag' },
  release_git_scans: { outcome: 'ok' },
  page_content_hashes: { subject: 'site' },
  verified_facts: { source_kind: 'abr_lookup' },
  local_proof_items: { source: 'gbp_review' },
  lead_receipts: { channel: 'phone_call', client_verdict: 'won', forward_outcome: 'delivered' },
  site_decisions: { status: 'superseded' },
  timeline_annotations: { client_visible: 1 },
  work_orders: { kind: 'local_suburb', status: 'merged' },
  work_order_verification: { kind: 'live', evidence_json: '{}' },
  inbox_decisions: { decision: 'snoozed', severity: 'high' },
  crawl_findings: { severity: 'low' },
  site_checks: { outcome: 'http_status', after_wake: 1 },
  network_probes: { ok: 1 },
  site_fetches: { target: 'sitemap', is_baseline: 1 },
  alerts: { severity: 'low', state: 'cleared' },
  alert_detector_runs: { status: 'ran' },
  alert_events: { event: 'worsened', severity: 'low' },
  alert_deliveries: { channel: 'webhook', purpose: 'alert', outcome: 'sent' },
  visibility_observations: { engine: 'gemini', source: 'manual' },
  report_exports: { format: 'pdf' },
  publish_targets: { kind: 'sftp', enabled: 1 },
  scheduled_url_inspections: { status: 'completed' },
  site_holiday_regions: { region: 'WA' },
  owner_holidays: { region: 'WA', year: 2031, holiday_date: '2031-03-03' },
};

interface Column {
  table: string;
  name: string;
  type: string;
  parentTable: string | null;
  parentColumn: string | null;
}

/** Gives each column a value of its own, so that a mix-up shows, and each reference a row that exists. */
function fillEveryTable(db: DatabaseSync): void {
  const columns = all<Column>(
    db,
    `SELECT tables.name AS "table", columns.name, columns.type,
       parents."table" AS parentTable, parents."to" AS parentColumn
     FROM pragma_table_list AS tables
     JOIN pragma_table_info(tables.name) AS columns
     LEFT JOIN pragma_foreign_key_list(tables.name) AS parents ON parents."from" = columns.name
     WHERE tables.type = 'table' AND tables.name NOT LIKE 'sqlite\\_%' ESCAPE '\\'
       AND tables.name <> 'schema_version'`,
  );
  const sampleOf = (table: string, name: string): SQLInputValue => {
    const index = columns.findIndex((column) => column.table === table && column.name === name);
    const { type, parentTable, parentColumn } = columns[index]!;
    if (parentTable !== null) return sampleOf(parentTable, parentColumn!);
    const chosen = CHOSEN[table]?.[name];
    if (chosen !== undefined) return chosen;
    if (type !== 'TEXT') return 100 + index;
    return name.endsWith('_json') ? `["${name}"]` : `${table} ${name}`;
  };
  writeTx(db, () => {
    db.exec('PRAGMA defer_foreign_keys = ON');
    for (const [table, own] of Map.groupBy(columns, (column) => column.table)) {
      const names = own.map(({ name }) => name);
      run(
        db,
        `INSERT INTO ${table} (${names.join()}) VALUES (${names.map((name) => `:${name}`).join()})`,
        Object.fromEntries(names.map((name) => [name, sampleOf(table, name)])),
      );
    }
  });
}
