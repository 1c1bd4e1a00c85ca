import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { ControlStore } from '../control/control-store.ts';
import { all, get, pragma } from '../query.ts';
import { APPLICATION_IDS, openDatabase } from '../sqlite-file.ts';
import { CONTROL_BASELINE_SQL } from './control-schema.ts';

const TABLES = [
  'agent_profile',
  'backup_verification',
  'generation_transition',
  'jobs',
  'purge_tombstone',
  'schema_version',
  'service_config',
  'site_verification',
  'work_order_events',
  'work_order_leases',
  'work_order_submissions',
  'workspace_authority',
];

test('new and adopted databases end with the same tables, and settings of a retired feature go', () => {
  const folder = temporaryFolder();
  const old = openDatabase(join(folder, 'old.db'), { applicationId: APPLICATION_IDS.control, create: true });
  old.exec(`
    ${CONTROL_BASELINE_SQL}
    INSERT INTO schema_version VALUES (1), (2);
    INSERT INTO service_config VALUES ('dfs.spend_caps', '{}', ''), ('timezone', 'Australia/Perth', '')`);
  old.close();
  for (const [file, versions, settings] of [
    ['new.db', [5], []],
    ['old.db', [1, 2, 5], [{ key: 'timezone' }]],
  ] as const) {
    const { db } = new ControlStore(join(folder, file));
    const tables = all<{ name: string }>(
      db,
      `SELECT name FROM pragma_table_list WHERE name NOT LIKE 'sqlite%' AND strict ORDER BY name`,
    );
    expect(tables.map(({ name }) => name)).toEqual(TABLES);
    expect(pragma(db, 'user_version')).toBe(5);
    expect(all(db, 'SELECT version FROM schema_version')).toEqual(versions.map((version) => ({ version })));
    expect(all(db, 'SELECT key FROM service_config')).toEqual(settings);
    db.close();
  }
});

test('one active job holds an idempotency key for its kind and site, and a lost parent leaves its children', () => {
  const { db } = new ControlStore(join(temporaryFolder(), 'control.db'));
  const queue = (id: string, site: string | null, parent: string | null = null) =>
    db
      .prepare(
        `INSERT INTO jobs (id, kind, site_uid, state, actor, idempotency_key, parent_job_id, created_at, updated_at)
         VALUES (?, 'crawl', ?, 'queued', 'owner', 'key', ?, '', '')`,
      )
      .run(id, site, parent);
  queue('any', null);
  queue('first', 'site', 'any');
  expect(() => queue('second', 'site')).toThrow('UNIQUE');
  expect(() => queue('other', null)).toThrow('UNIQUE');
  db.exec(`UPDATE jobs SET state = 'interrupted' WHERE id = 'first'`);
  queue('second', 'site');
  db.exec(`DELETE FROM jobs WHERE id = 'any'`);
  expect(get(db, `SELECT parent_job_id FROM jobs WHERE id = 'first'`)).toEqual({ parent_job_id: null });
  db.close();
});
