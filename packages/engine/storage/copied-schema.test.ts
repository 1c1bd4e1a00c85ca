/*
 * Tests copiedSchemaTransaction on real database files, as its checks compare paths and file
 * identities. Each test starts from a source database with one site and a note that refers to it,
 * and a copy made from it by backup. The tests cover a change that is kept or undone, the refusal
 * of anything but a separate copy, and the state the connection must be in.
 */
import { linkSync } from 'node:fs';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { copiedSchemaTransaction } from './copied-schema.ts';
import { all, pragma, run } from './query.ts';
import { APPLICATION_IDS, backupDatabase, openDatabase } from './sqlite-file.ts';

function open(file: string): DatabaseSync {
  const db = openDatabase(file, { applicationId: APPLICATION_IDS.workspace, create: true });
  // A test may have closed its database already, and closing it twice would throw.
  onTestFinished(() => {
    if (db.isOpen) db.close();
  });
  return db;
}

async function sourceAndCopy() {
  const folder = temporaryFolder();
  const files = { sourceDatabase: join(folder, 'source.db'), copiedDatabase: join(folder, 'copy.db') };
  const source = open(files.sourceDatabase);
  source.exec(`
    CREATE TABLE sites (id INTEGER PRIMARY KEY);
    CREATE TABLE notes (site_id INTEGER REFERENCES sites (id));
    INSERT INTO sites VALUES (1);
    INSERT INTO notes VALUES (1)`);
  await backupDatabase(source, files.copiedDatabase);
  return { folder, files, source, copy: open(files.copiedDatabase) };
}

test('a copy is changed with foreign keys off, and kept only when they hold afterwards', async () => {
  const { files, copy } = await sourceAndCopy();
  const replaced = copiedSchemaTransaction(copy, files, (db) => {
    // The note still refers to site 1, so this deletion would fail with foreign keys on. Putting
    // site 1 back makes the references hold again before the check.
    db.exec('DELETE FROM sites');
    return run(db, 'INSERT INTO sites VALUES (1), (2)');
  });
  expect(replaced).toBe(2);
  // Here nothing replaces site 1, so the note is left dangling and the check throws.
  expect(() => copiedSchemaTransaction(copy, files, (db) => db.exec('DELETE FROM sites'))).toThrow(
    'Copied workspace generation failed foreign_key_check.',
  );
  // Both sites are still there, so the failed deletion was rolled back, and enforcement is on
  // again.
  expect([all(copy, 'SELECT id FROM sites'), pragma(copy, 'foreign_keys')]).toEqual([
    [{ id: 1 }, { id: 2 }],
    1,
  ]);
});

test('the database that was copied from is never changed, under any name', async () => {
  const { folder, files, source, copy } = await sourceAndCopy();
  const { sourceDatabase, copiedDatabase } = files;
  const expectRefusal = (db: DatabaseSync, copied: string) =>
    expect(() => copiedSchemaTransaction(db, { sourceDatabase, copiedDatabase: copied }, () => {})).toThrow(
      'Schema rebuild requires a distinct copied database; source is never mutated.',
    );
  // In turn: both paths name one file, the open database isn't the named copy, and again both
  // paths are the same.
  expectRefusal(source, sourceDatabase);
  expectRefusal(source, copiedDatabase);
  expectRefusal(copy, sourceDatabase);
  source.close();
  // A hard link has a path of its own but shares the file, so comparing paths alone would let it
  // through.
  const linked = join(folder, 'linked.db');
  linkSync(sourceDatabase, linked);
  expectRefusal(open(linked), linked);
});

test('it needs its own transaction and foreign keys to begin with', async () => {
  const { files, copy } = await sourceAndCopy();
  copy.exec('PRAGMA foreign_keys = OFF');
  expect(() => copiedSchemaTransaction(copy, files, () => {})).toThrow(
    'Foreign key enforcement must be enabled',
  );
  // Foreign keys are still off here, so this also shows that the transaction is checked for first.
  copy.exec('BEGIN');
  expect(() => copiedSchemaTransaction(copy, files, () => {})).toThrow('requires its own transaction');
});
