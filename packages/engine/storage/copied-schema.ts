/*
 * Guards a schema change so that it can only run on a separate copy of a database. The
 * connection's state and the files are checked before anything is changed. The update then runs in
 * one write transaction with foreign keys off, and its result is returned only if the references
 * hold at the end.
 */
import { realpathSync, statSync } from 'node:fs';
import type { DatabaseSync } from 'node:sqlite';
import { AppError } from '#shared/errors/app-error.ts';
import { assertForeignKeys, withoutForeignKeys } from './migrate.ts';
import { pragma } from './query.ts';
import { writeTx } from './write-tx.ts';

export interface CopiedFiles {
  sourceDatabase: string;
  copiedDatabase: string;
}

/** Runs a schema change on an unpublished copy of a database, never on the one it was copied from. */
export function copiedSchemaTransaction<Result>(
  db: DatabaseSync,
  files: CopiedFiles,
  update: (db: DatabaseSync) => Result,
): Result {
  if (db.isTransaction)
    throw new AppError('maintenance', 'A copied schema update requires its own transaction.');
  if (!isDistinctCopy(db, files)) {
    throw new AppError(
      'maintenance',
      'Schema rebuild requires a distinct copied database; source is never mutated.',
    );
  }
  if (pragma(db, 'foreign_keys') !== 1) {
    throw new AppError('maintenance', 'Foreign key enforcement must be enabled before schema update.');
  }
  // SQLite ignores a change of foreign_keys inside a transaction, so the switch has to wrap
  // writeTx and not the other way round.
  return withoutForeignKeys(db, () =>
    writeTx(db, () => {
      const result = update(db);
      // Checked before the commit, so that a failure undoes the update.
      assertForeignKeys(db, 'Copied workspace generation failed foreign_key_check.');
      return result;
    }),
  );
}

function isDistinctCopy(db: DatabaseSync, { sourceDatabase, copiedDatabase }: CopiedFiles): boolean {
  const open = db.location();
  // An in-memory database has no location and can't be the copied file.
  if (open === null) return false;
  const source = realPath(sourceDatabase);
  const copy = realPath(copiedDatabase);
  if (realPath(open) !== copy || source === copy) return false;
  // Device and inode together identify a file, which exposes hard links. As bigint, large inode
  // numbers aren't rounded into a false match.
  const [sourceFile, copyFile] = [statSync(source, { bigint: true }), statSync(copy, { bigint: true })];
  return sourceFile.dev !== copyFile.dev || sourceFile.ino !== copyFile.ino;
}

function realPath(path: string): string {
  const real = realpathSync.native(path);
  // Windows paths usually ignore case, so two spellings of one path must compare as equal.
  return process.platform === 'win32' ? real.toLowerCase() : real;
}
