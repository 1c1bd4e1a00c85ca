import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { type Change, watchChanges } from './changes.ts';
import { get, run } from './query.ts';
import { joinWrites, writeTx } from './write-tx.ts';

const ADD = 'INSERT OR IGNORE INTO notes (site_uid) VALUES (:siteUid)';

test('a commit tells which tables of which sites it wrote to, a rollback tells nothing', () => {
  const db = new DatabaseSync(':memory:');
  db.exec('CREATE TABLE notes (site_uid TEXT UNIQUE); CREATE TABLE logs (text TEXT)');
  const told: Change[][] = [];
  watchChanges(db, (changes) => told.push(changes));

  joinWrites(db, () => {
    writeTx(db, () => run(db, ADD, { siteUid: 'a' }));
    writeTx(db, () => get(db, `INSERT INTO logs (text) VALUES ('x') RETURNING *`));
    get(db, 'SELECT * FROM notes');
    expect(told).toEqual([]);
  });
  expect(told).toEqual([
    [
      { table: 'notes', siteUid: 'a' },
      { table: 'logs', siteUid: null },
    ],
  ]);

  expect(() =>
    writeTx(db, () => {
      run(db, 'DELETE FROM notes');
      throw new Error('no');
    }),
  ).toThrow('no');
  // A statement that changed no row is no change either.
  writeTx(db, () => run(db, ADD, { siteUid: 'a' }));
  expect(told).toHaveLength(1);
});
