import type { DatabaseSync } from 'node:sqlite';
import { AppError } from '#shared/errors/app-error.ts';
import { deliverChanges, dropChanges } from './changes.ts';

const joined = new WeakSet<DatabaseSync>();

/** Runs the operation in one immediate write transaction: all of it is kept, or nothing. */
export function writeTx<Result>(db: DatabaseSync, fn: () => Result): Result {
  if (!joined.has(db)) return alone(db, fn);
  // Some failures end the whole transaction, and a step after one would be kept by itself.
  if (!db.isTransaction) throw new AppError('internal', 'The writes that this one belongs to were undone.');
  return inside(db, 'SAVEPOINT step', 'RELEASE step', 'ROLLBACK TO step; RELEASE step', fn);
}

/**
 * Joins several writes of one store into a single transaction. Inside, each `writeTx` on the same
 * connection is a step of it: a step that fails undoes itself, and the rest goes on or fails as the caller decides.
 * Inside another such transaction, the joined writes are one step of that.
 */
export function joinWrites<Result>(db: DatabaseSync, fn: () => Result): Result {
  if (joined.has(db)) return writeTx(db, fn);
  return alone(db, () => {
    joined.add(db);
    try {
      return fn();
    } finally {
      joined.delete(db);
    }
  });
}

/** As `writeTx`, but inside the transaction that the caller has open, when there is one. */
export function joinOrWriteTx<Result>(db: DatabaseSync, fn: () => Result): Result {
  return db.isTransaction && !joined.has(db) ? fn() : writeTx(db, fn);
}

function alone<Result>(db: DatabaseSync, fn: () => Result): Result {
  const result = inside(db, 'BEGIN IMMEDIATE', 'COMMIT', 'ROLLBACK', () => {
    // What a transaction before this one wrote and lost again.
    dropChanges(db);
    return fn();
  });
  deliverChanges(db);
  return result;
}

function inside<Result>(
  db: DatabaseSync,
  begin: string,
  end: string,
  undo: string,
  fn: () => Result,
): Result {
  db.exec(begin);
  try {
    const result = fn();
    db.exec(end);
    return result;
  } catch (error) {
    rollBack(db, undo);
    throw error;
  }
}

function rollBack(db: DatabaseSync, undo: string): void {
  if (!db.isOpen || !db.isTransaction) return;
  try {
    db.exec(undo);
  } catch {
    // The failure that led here is the one worth reporting.
  }
}
