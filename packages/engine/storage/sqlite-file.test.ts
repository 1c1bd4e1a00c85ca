import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { pragma } from './query.ts';
import { APPLICATION_IDS, backupDatabase, integrityCheck, openDatabase } from './sqlite-file.ts';

const control = { applicationId: APPLICATION_IDS.control, create: true };

test('a new file is private, stamped with its role and in WAL', () => {
  const file = join(temporaryFolder(), 'control.db');
  const db = openDatabase(file, control);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(
    ['application_id', 'page_size', 'journal_mode', 'synchronous'].map((name) => pragma(db, name)),
  ).toEqual([APPLICATION_IDS.control, 4096, 'wal', 2]);
  db.close();
});

test('a missing file is made only on request', () => {
  const file = join(temporaryFolder(), 'control.db');
  expect(() => openDatabase(file, { ...control, create: false })).toThrow(
    'Expected database file is missing.',
  );
  expect(existsSync(file)).toBe(false);
});

test('a file of another program or another role is refused byte for byte as it was', () => {
  const folder = temporaryFolder();
  const foreign = join(folder, 'notes.db');
  const other = new DatabaseSync(foreign);
  other.exec('CREATE TABLE notes (text TEXT)');
  other.close();
  const dfs = join(folder, 'dfs.db');
  openDatabase(dfs, { applicationId: APPLICATION_IDS.dfs, create: true }).close();
  for (const [file, reason] of [
    [foreign, 'foreign_database'],
    [dfs, 'application_id_mismatch'],
  ] as const) {
    const before = readFileSync(file);
    expect(() => openDatabase(file, control)).toThrow(
      expect.objectContaining({ details: expect.objectContaining({ reason }) }),
    );
    expect(readFileSync(file).equals(before)).toBe(true);
  }
});

test('an empty file is stamped when opened for writing and refused when only read', () => {
  const file = join(temporaryFolder(), 'control.db');
  writeFileSync(file, '');
  expect(() => openDatabase(file, { ...control, readOnly: true })).toThrow('no application_id');
  expect(statSync(file).size).toBe(0);
  const db = openDatabase(file, { ...control, create: false });
  expect(pragma(db, 'application_id')).toBe(APPLICATION_IDS.control);
  db.close();
});

test('a copy of an open database is private, whole and of the same role', async () => {
  const folder = temporaryFolder();
  const source = openDatabase(join(folder, 'control.db'), control);
  source.exec(`CREATE TABLE notes (text TEXT); INSERT INTO notes VALUES ('kept'); PRAGMA user_version = 5`);
  const copied = join(folder, 'copy.db');
  await backupDatabase(source, copied);
  source.close();
  expect(statSync(copied).mode & 0o777).toBe(0o600);
  const copy = openDatabase(copied, { ...control, create: false, readOnly: true });
  expect([integrityCheck(copy), pragma(copy, 'user_version')]).toEqual([['ok'], 5]);
  expect(copy.prepare('SELECT text FROM notes').get()).toEqual({ text: 'kept' });
  copy.close();
});
