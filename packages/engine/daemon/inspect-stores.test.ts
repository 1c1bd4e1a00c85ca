import { mkdirSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { damageIndex } from '#test/support/damage-index.ts';
import { filesOf } from '#test/support/files-of.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { setConfig } from '../storage/control/service-config.ts';
import type { DataDirLayout } from '../storage/data-dir.ts';
import { StoreMissingError } from '../storage/refusals.ts';
import { reserveSpend } from '../storage/spend/reserve-spend.ts';
import { inspectStores } from './inspect-stores.ts';
import { describeStorageProblem, problemFromInspection } from './storage-problem.ts';

const SPENDER = 'the site that spends';

function runSql(file: string, sql: string): void {
  const db = new DatabaseSync(file);
  db.exec(sql);
  db.close();
}

test.each<[string, (layout: DataDirLayout) => void, string | null, string[]]>([
  ['a sound workspace', () => {}, null, []],
  [
    'a lost and an emptied store',
    ({ dfsDb, gscDb }) => {
      rmSync(dfsDb);
      truncateSync(gscDb);
    },
    'Databases are missing',
    ['restore_backup', 'reinitialise_store', 'reinitialise_store'],
  ],
  [
    'a lost control database',
    ({ controlDb }) => rmSync(controlDb),
    'control.db is missing',
    ['restore_backup'],
  ],
  [
    'every database lost where a service has run',
    ({ controlDb, dfsDb, gscDb, generationsDir, daemonAuthKeyPath }) => {
      writeFileSync(daemonAuthKeyPath, '');
      for (const path of [controlDb, dfsDb, gscDb, generationsDir]) rmSync(path, { recursive: true });
    },
    'Databases are missing',
    ['report_problem', 'restore_backup'],
  ],
  [
    'a newer schema, before anything else',
    ({ dfsDb, gscDb }) => {
      runSql(gscDb, 'PRAGMA user_version = 99');
      rmSync(dfsDb);
    },
    'This data needs a newer version',
    ['update_app', 'restore_backup'],
  ],
  [
    "somebody else's database",
    ({ dfsDb }) => {
      rmSync(dfsDb);
      runSql(dfsDb, 'CREATE TABLE notes (text)');
    },
    'A database file is not one of ours',
    ['report_problem', 'restore_backup'],
  ],
  [
    'no database at all',
    ({ gscDb }) => writeFileSync(gscDb, 'x'.repeat(5000)),
    'gsc.db is damaged',
    ['restore_backup'],
  ],
  [
    'a first start that was interrupted, which the next one goes on with',
    ({ controlDb, dfsDb, gscDb, generationsDir }) => {
      runSql(controlDb, `UPDATE service_config SET value = 'pending' WHERE key = 'storage.bootstrap'`);
      rmSync(dfsDb);
      truncateSync(gscDb);
      rmSync(generationsDir, { recursive: true });
    },
    null,
    [],
  ],
  [
    'an index that disagrees with the spend ledger',
    ({ dfsDb }) => damageIndex(dfsDb, SPENDER),
    'dfs.db is damaged',
    ['restore_backup'],
  ],
])('%s', async (_name, change, title, choices) => {
  const manager = await openWorkspace();
  reserveSpend(manager.dfs, {
    command: 'serp',
    siteUid: SPENDER,
    endpoint: '/v3/serp',
    estimatedMicros: 1,
    dailyCapMicros: 1,
  });
  manager.close();
  change(manager.layout);
  const before = filesOf(manager.layout.root);
  const problem = problemFromInspection(inspectStores(manager.layout.root));
  expect(problem?.title ?? null).toBe(title);
  expect(problem?.choices.map(({ id }) => id) ?? []).toEqual(choices);
  expect(filesOf(manager.layout.root)).toEqual(before);
});

test('what the control database tells of the past, also while a service has it open', async () => {
  const { layout, control } = await openWorkspace();
  setConfig(control, 'storage.reinitialised.gsc', '{"at":"2026-12-08T00:00:00Z","file":"gsc.db"}');
  setConfig(control, 'storage.reinitialised.dfs', 'damaged');
  setConfig(control, 'backup.restored_from', '{"archiveName":"a.drumel-backup","restoredAt":1}');
  for (const stamp of ['2026-01-02-101010', '2026-03-04-090000']) {
    const folder = `${layout.root}.before-restore-${stamp}`;
    mkdirSync(folder);
  }
  const { stores, ...inspection } = inspectStores(layout.root, { full: true });
  for (const folder of inspection.previousDataDirs) rmSync(folder, { recursive: true });
  expect(inspection).toEqual({
    dataDir: layout.root,
    established: true,
    activeGenerationId: 'g0001',
    isPutBack: false,
    resets: [
      { store: 'dfs', at: null, file: null },
      { store: 'gsc', at: '2026-12-08T00:00:00Z', file: 'gsc.db' },
    ],
    previousDataDirs: ['2026-03-04-090000', '2026-01-02-101010'].map(
      (stamp) => `${layout.root}.before-restore-${stamp}`,
    ),
    restoredFrom: { archiveName: 'a.drumel-backup', backupCreatedAt: null, restoredAt: null },
  });
  expect(stores.map(({ file, integrity }) => [file, integrity])).toEqual([
    ['control.db', 'ok'],
    ['dfs.db', 'ok'],
    ['gsc.db', 'ok'],
    ['generations/g0001/workspace.db', 'ok'],
  ]);
});

test('a folder without a workspace has no problem', () => {
  const inspection = inspectStores(temporaryFolder());
  expect(inspection.stores.map(({ integrity }) => integrity)).toEqual(Array(4).fill('absent'));
  expect(inspection.stores[3]!.file).toBe('generations/<active>/workspace.db');
  expect(problemFromInspection(inspection)).toBeNull();
});

test("a store's refusal is explained, and no other error", () => {
  const refusal = new StoreMissingError([{ store: 'gsc', file: 'gsc.db', state: 'empty' }]);
  expect(describeStorageProblem(refusal)).toMatchObject({
    kind: 'store_missing',
    title: 'gsc.db is empty',
    summary: 'gsc.db is empty (it has no tables). It holds the daily Google Search Console history.',
    choices: [
      { id: 'restore_backup' },
      {
        label:
          'Start gsc.db again, empty: Search Console history starts empty and has to be backfilled again.',
        command: 'drumel store reinit gsc',
      },
    ],
  });
  expect(describeStorageProblem(new Error('store_missing'))).toBeNull();
});
