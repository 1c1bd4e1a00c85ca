import type { DatabaseSync } from 'node:sqlite';
import { get } from '../storage/query.ts';

/**
 * Builds a database's file anew from what is still in it. SQLite leaves deleted rows where they were until something
 * else needs the room. What stood in the log goes with the next `emptyLog`.
 */
export function overwriteDeleted(db: DatabaseSync): void {
  db.exec('VACUUM');
}

/** Brings the write-ahead log into the database and leaves it empty. Answers false when a reader was in the way. */
export function emptyLog(db: DatabaseSync): boolean {
  return get<{ busy: number }>(db, 'PRAGMA wal_checkpoint(TRUNCATE)')?.busy === 0;
}
