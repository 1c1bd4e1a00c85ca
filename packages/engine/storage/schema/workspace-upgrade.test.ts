import type { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { workspaceOfVersion } from '#test/support/workspace-of-version.ts';
import { migrateInPlace } from '../migrate.ts';
import { all, get, run } from '../query.ts';
import { WORKSPACE_SCHEMA_DEFINITION } from './workspace-schema.ts';

const STEPS = WORKSPACE_SCHEMA_DEFINITION.steps.map(({ version }) => version);

const upgrade = (db: DatabaseSync) =>
  migrateInPlace(db, WORKSPACE_SCHEMA_DEFINITION, { file: 'workspace.db' });

test.each([1, WORKSPACE_SCHEMA_DEFINITION.baselineVersion, ...STEPS.slice(0, -1)])(
  'version %i keeps every row and ends up like a new file',
  (version) => {
    const db = workspaceOfVersion(version);
    const before = contentOf(db);
    upgrade(db);
    expect(contentOf(db)).toMatchObject(before);

    const fresh = workspaceOfVersion();
    upgrade(fresh);
    expect(schemaOf(db)).toEqual(schemaOf(fresh));
  },
);

test('readings whose meaning changed go under names of their own', () => {
  const db = workspaceOfVersion(2);
  db.exec('DELETE FROM metric_observations');
  const readings = [
    ['psi', 'mobile_lcp_ms', 'legacy_mobile_lcp_ms'],
    ['psi', 'mobile_inp_ms', 'legacy_mobile_inp_ms'],
    ['psi', 'mobile_cls', 'legacy_mobile_cls'],
    ['psi', 'desktop_lcp_ms', 'legacy_desktop_lcp_ms'],
    ['psi', 'desktop_cls', 'desktop_cls'],
    ['psi', 'organic_sessions', 'organic_sessions'],
    ['ga4', 'organic_sessions', 'legacy_28d_organic_sessions'],
    ['ga4', 'ai_assistant_sessions', 'legacy_28d_ai_assistant_sessions'],
    ['ga4', 'key_events_raw', 'legacy_28d_key_events_raw'],
    ['ga4', 'sessions', 'sessions'],
    ['crux', 'mobile_cls', 'mobile_cls'],
  ] as const;
  for (const [source, key] of readings) addReading(db, source, key);
  upgrade(db);
  expect(all(db, 'SELECT source, metric_key FROM metric_observations ORDER BY id')).toEqual(
    readings.map(([source, , metric_key]) => ({ source, metric_key })),
  );
});

test('an upgrade that would take one reading for another is refused whole', () => {
  const db = workspaceOfVersion(2);
  addReading(db, 'psi', 'mobile_cls');
  addReading(db, 'psi', 'legacy_mobile_cls');
  const before = [contentOf(db), schemaOf(db)];
  expect(() => upgrade(db)).toThrow('at step 3');
  expect([contentOf(db), schemaOf(db)]).toEqual(before);
});

test.each([
  [{ is_final: false, ready_date: '2026-02-01', as_of_date: '2026-01-20' }, 0, '2026-02-01'],
  [{ is_final: false, as_of_date: '2026-01-20' }, 0, null],
  [{ is_final: true, ready_date: '2026-02-01', as_of_date: '2026-02-03' }, 1, '2026-02-01'],
  [{ is_final: true, as_of_date: '2026-02-03' }, 1, '2026-02-03'],
  [{ is_final: 1, as_of_date: '2026-02-03' }, 1, '2026-02-03'],
  [{ is_final: 'true', ready_date: '2026-02-01' }, null, null],
  [{ is_final: '1', ready_date: '2026-02-01' }, null, null],
  [{ ready_date: '2026-02-01' }, null, null],
  [[true, '2026-02-01'], null, null],
])('a release signed off on %j knows when its verdict can be read', (readback, isFinal, readyDate) => {
  const db = workspaceOfVersion(6);
  run(db, 'UPDATE site_releases SET verdict_metrics_json = :metrics', {
    metrics: JSON.stringify({ readback }),
  });
  upgrade(db);
  expect(get(db, 'SELECT verdict_is_final, verdict_ready_date FROM site_releases')).toEqual({
    verdict_is_final: isFinal,
    verdict_ready_date: readyDate,
  });
});

test.each([
  {
    rules: { service_terms: ['  blocked drains ', '', 7, 'hot water', 'x'.repeat(121), 'hot water'] },
    terms: { 0: 'blocked drains', 3: 'hot water', 5: 'hot water' },
    left: null,
  },
  { rules: { brand: ['acme'], service_terms: null }, terms: {}, left: { brand: ['acme'] } },
  { rules: { service_terms: { main: 'drains' } }, terms: {}, left: null },
  { rules: { brand: [] }, terms: {}, left: { brand: [] } },
  { rules: {}, terms: {}, left: {} },
])('service terms move out of the segment rules $rules', ({ rules, terms, left }) => {
  const db = workspaceOfVersion(6);
  run(db, 'UPDATE sites SET gsc_segmentation_json = :rules', { rules: JSON.stringify(rules) });
  upgrade(db);
  const moved = all<{ position: number; term: string }>(db, 'SELECT position, term FROM site_service_terms');
  expect(Object.fromEntries(moved.map(({ position, term }) => [position, term]))).toEqual(terms);
  const kept = get<{ rules: string | null }>(db, 'SELECT gsc_segmentation_json AS rules FROM sites')!.rules;
  expect(kept && JSON.parse(kept)).toEqual(left);
});

test('pages on another host than the site are marked as competitors', () => {
  const db = workspaceOfVersion(6);
  db.exec(`DELETE FROM page_content_hashes; UPDATE sites SET domain = 'www.Plumber.example'`);
  const pages = {
    'https://WWW.PLUMBER.example:8443/drains': 'site',
    'http://plumber.example': 'site',
    'plumber.example/about': 'site',
    'https://shop.plumber.example/': 'competitor',
    'https://rival.example/plumber.example/': 'competitor',
    'https://wwwplumber.example/': 'competitor',
  };
  for (const url of Object.keys(pages)) {
    run(
      db,
      `INSERT INTO page_content_hashes (site_uid, page_url, observed_at, http_status, raw_html_sha256)
       SELECT site_uid, :url, '2026-01-01T00:00:00Z', 200, '' FROM sites`,
      { url },
    );
  }
  upgrade(db);
  const marked = all<{ page_url: string; subject: string }>(
    db,
    'SELECT page_url, subject FROM page_content_hashes',
  );
  expect(Object.fromEntries(marked.map(({ page_url, subject }) => [page_url, subject]))).toEqual(pages);
});

test.each([
  [-5, 0],
  [0, 0],
  [2_000_000, 2_000_000],
])('a monthly budget of %i becomes %i and can then be lifted', (before, after) => {
  const db = workspaceOfVersion(9);
  run(db, 'UPDATE sites SET monthly_budget_micros = :before', { before });
  upgrade(db);
  expect(get(db, 'SELECT monthly_budget_micros AS budget FROM sites')).toEqual({ budget: after });
  expect(run(db, 'UPDATE sites SET monthly_budget_micros = NULL')).toBe(1);
});

test.each([
  { release: `detection_source = 'pr_merge', verdict_signed_at = NULL`, ready: null, commit: null },
  { release: `detection_source = 'manual', verdict_signed_at = NULL`, ready: '2026-02-01', commit: null },
  { release: `detection_source = 'pr_merge', verdict_signed_at = 'then'`, ready: '2026-02-01', commit: '' },
])(
  'a verdict queued before its deployment was confirmed is taken back: $release',
  ({ release, ready, commit }) => {
    const db = workspaceOfVersion(12);
    db.exec(`
    UPDATE site_releases SET ${release}, verdict_ready_date = '2026-02-01', commit_sha = '';
    UPDATE work_orders SET commit_sha = ''`);
    upgrade(db);
    expect(get(db, 'SELECT verdict_ready_date AS ready, commit_sha AS "commit" FROM site_releases')).toEqual({
      ready,
      commit,
    });
    expect(get(db, 'SELECT commit_sha FROM work_orders')).toEqual({ commit_sha: null });
  },
);

function addReading(db: DatabaseSync, source: string, key: string): void {
  run(
    db,
    `INSERT INTO metric_observations (site_uid, observed_date, source, metric_key)
     SELECT site_uid, '2026-01-01', :source, :key FROM sites`,
    { source, key },
  );
}

function contentOf(db: DatabaseSync): Record<string, unknown[]> {
  const tables = all<{ name: string }>(
    db,
    `SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT IN ('schema_version', 'sqlite_sequence')`,
  );
  return Object.fromEntries(tables.map(({ name }) => [name, all(db, `SELECT * FROM ${name}`)]));
}

/** Every definition without its white space, so that a column added later reads like one there from the start. */
function schemaOf(db: DatabaseSync): Record<string, string> {
  const objects = all<{ name: string; sql: string }>(
    db,
    'SELECT name, sql FROM sqlite_schema WHERE sql IS NOT NULL ORDER BY name',
  );
  return Object.fromEntries(objects.map(({ name, sql }) => [name, sql.replaceAll(/\s/g, '')]));
}
