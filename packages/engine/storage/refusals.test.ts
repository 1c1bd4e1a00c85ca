import { expect, test } from 'vitest';
import { MigrationFailedError, SchemaTooOldError, StoreCorruptError, StoreMissingError } from './refusals.ts';

test('one missing store can be restored or started again, with what that loses', () => {
  const error = new StoreMissingError([{ store: 'dfs', file: 'dfs.db', state: 'absent' }], { note: 'x' });
  expect(error.toEnvelope().error).toEqual({
    code: 'storage_unavailable',
    message:
      'This Drumel workspace is established, but dfs.db is missing; it holds the DataForSEO spend ledger that ' +
      'enforces spend caps, plus the DataForSEO cache. Nothing was created or changed.',
    details: {
      reason: 'store_missing',
      stores: [{ store: 'dfs', file: 'dfs.db', state: 'absent' }],
      created: false,
      recovery: ['restore_backup', 'reinitialise_store'],
      note: 'x',
    },
    next:
      'Restore dfs.db from a Drumel backup. If a file cannot be recovered, explicitly reinitialise just that store; ' +
      'it then starts empty (dfs.db: spend history restarts from zero, so spend caps no longer see earlier spend).',
  });
});

test('several missing stores are told in one sentence', () => {
  const workspace = 'generations/g0001/workspace.db';
  const error = new StoreMissingError([
    { store: 'gsc', file: 'gsc.db', state: 'absent' },
    { store: 'workspace', file: workspace, state: 'empty' },
  ]);
  expect(error.message).toBe(
    'This Drumel workspace is established, but 2 databases are unusable: gsc.db is missing; it holds the daily ' +
      `Google Search Console history; ${workspace} is empty (it has no tables); it holds sites, collection runs, ` +
      'findings, leads and Work Orders. Nothing was created or changed.',
  );
  expect(error.next).toContain(`Restore gsc.db and ${workspace} from a Drumel backup.`);
  expect(error.next).toContain(
    `(gsc.db: Search Console history starts empty and has to be backfilled again; ${workspace}: the portfolio`,
  );
});

test('whatever else is missing, a lost control database can only be restored', () => {
  const error = new StoreMissingError([
    { store: 'dfs', file: 'dfs.db', state: 'absent' },
    { store: 'control', file: 'control.db', state: 'absent' },
  ]);
  expect(error.details.recovery).toEqual(['restore_backup']);
  expect(error.next).toMatch(/^Restore control\.db from a Drumel backup\./);
});

test('a damaged store names its check and the first of its problems', () => {
  const problems = Array.from({ length: 25 }, (_, index) => `problem ${index}`);
  const error = new StoreCorruptError('gsc', 'gsc.db', problems, 'quick_check');
  expect(error.message).toContain('gsc.db failed PRAGMA quick_check and was not opened;');
  expect(error.details.problems).toEqual(problems.slice(0, 20));
  expect(new StoreCorruptError('gsc', 'gsc.db', [], 'open').message).toContain(
    'gsc.db could not be read as an SQLite database and was not opened;',
  );
});

test('a failed upgrade says where it stopped and what was kept', () => {
  const failure = { store: 'gsc', file: 'gsc.db', fromVersion: 1, toVersion: 3, cause: 'full' } as const;
  const failedStep = { version: 2, name: 'add countries' };
  expect(new MigrationFailedError({ ...failure, failedStep }).message).toBe(
    'Upgrading gsc.db from schema version 1 to 3 failed at step 2 (add countries); it was rolled back and the ' +
      'database is unchanged at version 1.',
  );
  const copied = new MigrationFailedError({ ...failure, failedStep: null, copied: true });
  expect(copied.message).toContain(
    'failed while rebuilding views or checking foreign keys; the copied generation was discarded',
  );
  expect(copied.details).toMatchObject({ failedStep: null, cause: 'full' });
});

test('a store that is too old offers no way on', () => {
  const { error } = new SchemaTooOldError('workspace', 'workspace.db', 0, 1).toEnvelope();
  expect(Object.keys(error)).toEqual(['code', 'message', 'details']);
  expect(error.details).not.toHaveProperty('recovery');
});
