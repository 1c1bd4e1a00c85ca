/*
 * Checks what remains in a table after writes that succeed, fail, nest or are joined. Each test
 * gets a new in-memory database, so the rows that `notes` reads are its own.
 */
import { DatabaseSync } from 'node:sqlite';
import { beforeEach, expect, test } from 'vitest';
import { all } from './query.ts';
import { joinWrites, writeTx } from './write-tx.ts';

let db: DatabaseSync;

beforeEach(() => {
  db = new DatabaseSync(':memory:');
  db.exec('CREATE TABLE notes (text TEXT UNIQUE)');
});

const write = (text: string) => db.prepare('INSERT INTO notes VALUES (?)').run(text);
const notes = () => all<{ text: string }>(db, 'SELECT text FROM notes').map((row) => row.text);

/**
 * Writes before it throws, so the row would show up if the rollback were missing.
 */
function failAfter(text: string) {
  return () => {
    write(text);
    throw new Error('Stopped.');
  };
}

test('a write is kept whole or not at all, and its own error comes out', () => {
  expect(writeTx(db, () => write('a').changes)).toBe(1);
  expect(() => writeTx(db, failAfter('b'))).toThrow('Stopped.');
  expect([notes(), db.isTransaction]).toEqual([['a'], false]);
});

test('a write inside another is refused and leaves the outer one as it was', () => {
  writeTx(db, () => {
    write('a');
    // The inner BEGIN fails before `inside` enters its try block, so no rollback reaches the outer
    // transaction.
    expect(() => writeTx(db, () => write('b'))).toThrow('within a transaction');
    write('c');
  });
  expect(notes()).toEqual(['a', 'c']);
});

test('joined writes are kept together, and a failed step undoes only itself', () => {
  joinWrites(db, () => {
    writeTx(db, () => write('a'));
    expect(() => writeTx(db, failAfter('b'))).toThrow('Stopped.');
  });
  expect(notes()).toEqual(['a']);
  const together = () =>
    joinWrites(db, () => {
      writeTx(db, () => write('c'));
      // Nothing catches this one inside the callback, so the error leaves `joinWrites` and takes
      // `c` with it.
      writeTx(db, failAfter('d'));
    });
  expect(together).toThrow('Stopped.');
  expect(notes()).toEqual(['a']);
});

test('writes joined inside others are a step of them', () => {
  joinWrites(db, () => {
    writeTx(db, () => write('a'));
    // The inner group is one savepoint of the outer: `b` had succeeded but is undone with `c`,
    // while `a` stays.
    const inner = () =>
      joinWrites(db, () => {
        writeTx(db, () => write('b'));
        writeTx(db, failAfter('c'));
      });
    expect(inner).toThrow('Stopped.');
    joinWrites(db, () => writeTx(db, () => write('d')));
    writeTx(db, () => write('e'));
  });
  expect(notes()).toEqual(['a', 'd', 'e']);
});

test('when a failure has ended the joined transaction, no later step is kept by itself', () => {
  const joined = () =>
    joinWrites(db, () => {
      writeTx(db, () => write('a'));
      // OR ROLLBACK ends the whole transaction, not just the step, so `a` is gone too.
      expect(() => writeTx(db, () => db.exec(`INSERT OR ROLLBACK INTO notes VALUES ('a')`))).toThrow(
        'UNIQUE',
      );
      // A savepoint outside a transaction starts one, and its release would commit `b` alone;
      // `writeTx` throws instead.
      writeTx(db, () => write('b'));
    });
  expect(joined).toThrow();
  expect(notes()).toEqual([]);
});
