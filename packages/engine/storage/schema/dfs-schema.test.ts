import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, onTestFinished, test } from 'vitest';
import { spendStore } from '#test/support/spend-store.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { all, pragma } from '../query.ts';
import { DfsStore } from '../spend/dfs-store.ts';

const version1 = readFileSync(join(import.meta.dirname, 'old-files/dfs-1.sql'), 'utf8');
const version2 = version1 + readFileSync(join(import.meta.dirname, 'old-files/dfs-2.sql'), 'utf8');
const unversioned = `${version1}
  DROP TABLE dfs_keyword_sites; DROP TABLE schema_version; DROP INDEX idx_ledger_day; PRAGMA user_version = 0`;

test.each([
  ['before versions were stamped', unversioned, [2, 3]],
  ['of version 1', version1, [2, 3]],
  ['of version 2', version2, [3]],
])('a file %s keeps its rows and becomes like a new one', (_, sql, appliedSteps) => {
  const { file, rows } = oldFile(sql);
  const upgraded = open(file);
  expect(upgraded.migration).toMatchObject({ toVersion: 3, appliedSteps });
  expect(schemaOf(upgraded.db)).toEqual(schemaOf(spendStore().db));
  expect(rowsOf(upgraded.db)).toMatchObject(rows);
  expect(pragma(upgraded.db, 'user_version')).toBe(3);
});

test('an upgraded entry still belongs to its intent, and goes with it', () => {
  const { db } = open(oldFile(version2).file);
  db.exec(`DELETE FROM dfs_dispatch_intents WHERE intent_id = 'intent-1'`);
  expect(all(db, 'SELECT * FROM dfs_intent_entries')).toEqual([]);
});

test('a file behind is only read, not upgraded, when opened to read', () => {
  const store = open(oldFile(version2).file, true);
  expect([store.migration, pragma(store.db, 'user_version')]).toEqual([null, 2]);
});

test('figures for a keyword without data are refused', () => {
  const sql = `INSERT INTO dfs_keyword_metrics (keyword_norm, location_code, search_volume, no_data, updated_at, expires_at)
    VALUES ('plumber', 2036, :volume, 1, '', '')`;
  const { db } = spendStore();
  expect(() => db.prepare(sql).run({ volume: 10 })).toThrow('CHECK');
  db.prepare(sql).run({ volume: null });
});

function open(file: string, readOnly = false): DfsStore {
  const store = new DfsStore(file, readOnly);
  onTestFinished(() => store.close());
  return store;
}

function oldFile(sql: string): { file: string; rows: Record<string, unknown[]> } {
  const file = join(temporaryFolder(), 'dfs.db');
  const db = new DatabaseSync(file);
  db.exec(sql);
  const { schema_version: _, ...rows } = rowsOf(db);
  db.close();
  return { file, rows };
}

function rowsOf(db: DatabaseSync): Record<string, unknown[]> {
  const tables = all<{ name: string }>(db, `SELECT name FROM sqlite_schema WHERE type = 'table'`);
  return Object.fromEntries(tables.map(({ name }) => [name, all(db, `SELECT * FROM ${name}`)]));
}

/** Every table and index, whatever the blanks in its statement and the order it was made in. */
function schemaOf(db: DatabaseSync): string[] {
  const objects = all<{ sql: string }>(
    db,
    'SELECT sql FROM sqlite_schema WHERE sql IS NOT NULL ORDER BY name',
  );
  return objects.map(({ sql }) => sql.replace(/\s+/g, ' '));
}
