import { existsSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { DatabaseLinks } from './database-links.ts';
import { createPrivateFile } from './private-file.ts';
import { get, pragma, run } from './query.ts';
import { quietly } from './quietly.ts';
import { APPLICATION_IDS } from './sqlite-file.ts';

/**
 * The one claim on a data directory. The operating system's file locks hold it, so it ends with the process,
 * however that ends. It would also end if this process opened and closed the lock file by other means than SQLite.
 */
export interface ServiceLock {
  db: DatabaseSync;
  waitedMs: number;
  release: () => void;
}

export interface LockHolder {
  pid: number;
  acquiredAt: string;
}

const RETRY_MS = 250;

/** Claims the data directory, or gives null when another process still holds it after the wait. */
export async function acquireServiceLock(
  file: string,
  instanceId: string,
  maxWaitMs = 10_000,
): Promise<ServiceLock | null> {
  const start = performance.now();
  for (;;) {
    const db = tryAcquire(file, instanceId);
    const waitedMs = Math.round(performance.now() - start);
    if (db) return { db, waitedMs, release: () => db.isOpen && db.close() };
    if (waitedMs >= maxWaitMs) return null;
    await wait(RETRY_MS);
  }
}

/** The process that holds the data directory now, or null. Takes nothing and waits for nobody. */
export function serviceLockHolder(file: string): LockHolder | null {
  if (!existsSync(file)) return null;
  try {
    using db = new DatabaseSync(file, { readOnly: true, timeout: 0 });
    pragma(db, 'schema_version');
    return null;
  } catch (error) {
    if (!isHeldElsewhere(error)) throw namingDamaged(file, error);
  }
  try {
    // The holder wrote its name before anything else, and nothing since: reading past its lock is safe.
    using db = new DatabaseSync(new URL('?immutable=1', pathToFileURL(file)), { readOnly: true });
    return get(db, 'SELECT pid, acquired_at AS acquiredAt FROM lock_holder WHERE id = 1');
  } catch (error) {
    throw namingDamaged(file, error);
  }
}

/** One attempt: the connection that now holds the lock, or null when another one does. */
function tryAcquire(file: string, instanceId: string): DatabaseSync | null {
  const links = new DatabaseLinks(dirname(file));
  // A new file in the place of a deleted lock would keep nobody out.
  quietly(() => links.putBack([file]));
  createPrivateFile(file);
  const db = new DatabaseSync(file, { timeout: 0 });
  try {
    // Looked at before anything is set, so that a file of another role stays as it is.
    assertLockFile(db);
    db.exec('PRAGMA page_size = 4096; PRAGMA trusted_schema = OFF; PRAGMA journal_mode = DELETE');
    // In this mode the first write's lock is kept until the connection closes.
    db.exec('PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE');
    // Not before: a service that has the databases open does so itself.
    links.settle();
    writeHolder(db, instanceId);
    db.exec('COMMIT');
    return db;
  } catch (error) {
    db.close();
    if (isHeldElsewhere(error)) return null;
    // Whoever then deletes a damaged one, as they are told to, would find it there again.
    quietly(() => links.forget(file));
    throw namingDamaged(file, error);
  }
}

function assertLockFile(db: DatabaseSync): void {
  const [expected, actual] = [APPLICATION_IDS.lock, pragma(db, 'application_id')];
  if (actual === expected || actual === 0) return;
  throw new AppError(
    'storage_unavailable',
    'Lock database application_id does not match expected role.',
    { expected, actual },
    `Make sure that no ${PRODUCT_NAME} service is running, then move ${db.location()} to another folder. Keep it: it holds another database.`,
  );
}

/** Tells who took the lock last, not whether it is held now. */
function writeHolder(db: DatabaseSync, instanceId: string): void {
  db.exec(`
    PRAGMA application_id = ${APPLICATION_IDS.lock};
    CREATE TABLE IF NOT EXISTS lock_holder (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      instance_id TEXT NOT NULL,
      pid INTEGER NOT NULL,
      acquired_at TEXT NOT NULL
    ) STRICT`);
  run(
    db,
    `INSERT INTO lock_holder (id, instance_id, pid, acquired_at) VALUES (1, :instanceId, :pid, :acquiredAt)
     ON CONFLICT (id) DO UPDATE
     SET instance_id = excluded.instance_id, pid = excluded.pid, acquired_at = excluded.acquired_at`,
    { instanceId, pid: process.pid, acquiredAt: isoUtcNow() },
  );
}

/** SQLite's busy and locked results. */
function isHeldElsewhere(error: unknown): boolean {
  return hasResult(error, [5, 6]);
}

/** The error in words that lead on, if it says that the file is damaged. SQLite's first result is for its tables. */
function namingDamaged(file: string, error: unknown): unknown {
  if (!hasResult(error, [1, 11, 26])) return error;
  const message = `${basename(file)} is damaged, so nobody can tell whether the workspace is in use.`;
  return new AppError('storage_unavailable', message, { file: basename(file) }, howToReplace(file));
}

/** Left to the owner: two starts that both replaced the file would both hold the workspace. */
function howToReplace(file: string): string {
  return `Make sure that no ${PRODUCT_NAME} service is running, then delete ${file}. None of your data is in it.`;
}

/** Whether it is one of these results of SQLite's, or an extended form of one. */
function hasResult(error: unknown, results: number[]): boolean {
  const { errcode } = error as { errcode?: unknown };
  return typeof errcode === 'number' && results.includes(errcode & 0xff);
}
