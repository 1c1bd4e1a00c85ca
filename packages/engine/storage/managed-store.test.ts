/*
 * Runs the opening of a managed store against real files in temporary folders: which ones it
 * makes, upgrades, only reads or refuses. Two definitions of the same store, one a step ahead of
 * the other, provide a database that is behind. Refusals are matched by the reason in their
 * details, not by their message. Each successful opening is closed when its test finishes; a
 * refused one returns no connection to close.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import {
  isSqliteCorruptionError,
  type ManagedStoreOptions,
  openManagedStore,
  quickCheckProblems,
  resolveStoreOptions,
} from './managed-store.ts';
import { pragma } from './query.ts';
import type { SchemaDefinition } from './schema-definition.ts';
import { APPLICATION_IDS, openDatabase } from './sqlite-file.ts';

const first: SchemaDefinition = {
  store: 'gsc',
  baselineVersion: 1,
  oldestAdoptableVersion: 0,
  baseline: (db) => db.exec('CREATE TABLE IF NOT EXISTS days (day TEXT, clicks INTEGER)'),
  steps: [],
  derived: [],
};
/**
 * Its target is version 2, one step past the baseline, so a file made with `first` is behind it.
 */
const def: SchemaDefinition = {
  ...first,
  steps: [{ version: 2, name: 'index the days', up: (db) => db.exec('CREATE INDEX by_day ON days (day)') }],
};

function open(file: string, options: Partial<ManagedStoreOptions> = {}) {
  const opened = openManagedStore(file, {
    def,
    file: 'gsc.db',
    applicationId: APPLICATION_IDS.gsc,
    cacheKib: 1024,
    readOnly: false,
    create: false,
    quickCheck: false,
    migrateExisting: true,
    ...options,
  });
  onTestFinished(() => opened.db.close());
  return opened;
}

/**
 * The 5000 rows spread the table over many pages, leaving room to damage some. The checkpoint
 * moves them from the log into the main file, which a test then reads and overwrites directly.
 */
function created(options: Partial<ManagedStoreOptions> = {}): string {
  const file = join(temporaryFolder(), 'gsc.db');
  open(file, { create: true, ...options }).db.exec(`
    WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 5000)
    INSERT INTO days SELECT printf('day %d', i), i FROM n;
    PRAGMA wal_checkpoint(TRUNCATE)`);
  return file;
}

const refusal = (reason: string, details = {}) =>
  expect.objectContaining({ details: expect.objectContaining({ reason, ...details }) });

test('a boolean means read-only, and nothing at all a store that may be made', () => {
  const rest = { quickCheck: false, schema: undefined, file: undefined, migrateExisting: true };
  expect(resolveStoreOptions(true)).toEqual({ readOnly: true, create: false, ...rest });
  expect(resolveStoreOptions()).toEqual({ readOnly: false, create: true, ...rest });
});

test('a missing or empty store is made only on request', () => {
  const file = join(temporaryFolder(), 'gsc.db');
  const state = (expected: string) =>
    refusal('store_missing', { stores: [{ store: 'gsc', file: 'gsc.db', state: expected }] });
  expect(() => open(file)).toThrow(state('absent'));
  // Read-only wins over `create`, so even this request makes no file.
  expect(() => open(file, { create: true, readOnly: true })).toThrow(state('absent'));
  expect(existsSync(file)).toBe(false);
  writeFileSync(file, '');
  expect(() => open(file)).toThrow(state('empty'));
  // This file has its application id but no tables, so it is still 'empty' and needs `create`.
  openDatabase(file, { applicationId: APPLICATION_IDS.gsc, create: true }).close();
  expect(() => open(file)).toThrow(state('empty'));
  expect(open(file, { create: true }).migration).toMatchObject({ created: true, toVersion: 2 });
});

test('a store behind is upgraded, refused or only read, as the caller says', () => {
  const file = created({ def: first });
  // A read-only opening returns before any migration, so the store stays at version 1 for the
  // openings below.
  expect(open(file, { readOnly: true })).toMatchObject({ migration: null, inspection: { status: 'behind' } });
  expect(() => open(file, { migrateExisting: false })).toThrow(
    refusal('migration_required', { version: 1, targetVersion: 2 }),
  );
  const { db, migration } = open(file);
  expect([migration?.appliedSteps, pragma(db, 'user_version')]).toEqual([[2], 2]);
});

test('a file that is no database, or a damaged one, is refused and kept', () => {
  const random = join(temporaryFolder(), 'gsc.db');
  const bytes = randomBytes(8192);
  writeFileSync(random, bytes);
  expect(() => open(random)).toThrow(refusal('store_corrupt', { check: 'open' }));
  expect(readFileSync(random).equals(bytes)).toBe(true);

  const damaged = created();
  const content = readFileSync(damaged);
  // Overwrites bytes 20480 to 81919 and spares the start of the file, so the database still opens
  // and it takes the quick check to find the damage.
  content.fill(0xff, 5 * 4096, 20 * 4096);
  writeFileSync(damaged, content);
  expect(() => open(damaged, { quickCheck: true })).toThrow(
    refusal('store_corrupt', { check: 'quick_check' }),
  );
});

test('a single problem is one, and a busy database is not a damaged one', () => {
  const { db } = open(created());
  expect(quickCheckProblems(db)).toEqual([]);
  // With the constraint ignored, the bad row gets in; it is enforced again so that the check
  // reports it. The result is a single row, just as 'ok' would be, so counting rows can't tell
  // them apart.
  db.exec(`
    CREATE TABLE sums (clicks INTEGER CHECK (clicks >= 0));
    PRAGMA ignore_check_constraints = ON;
    INSERT INTO sums VALUES (-1);
    PRAGMA ignore_check_constraints = OFF`);
  expect(quickCheckProblems(db)).toEqual(['CHECK constraint failed in sums']);

  // Only the low byte of a code counts: 11 + 256 = 267, and 267 & 0xff is 11 again. Code 5 is
  // SQLite's busy, and the last two carry neither a code nor a telling message.
  const errors = [
    { errcode: 11 },
    { errcode: 26 },
    { errcode: 11 + 256 },
    { errcode: 5 },
    new Error('no'),
    null,
  ];
  expect(errors.map(isSqliteCorruptionError)).toEqual([true, true, true, false, false, false]);
});
