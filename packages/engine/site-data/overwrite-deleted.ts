import type { DatabaseSync } from 'node:sqlite';

/**
 * Builds a database's file anew from what is still in it: SQLite leaves deleted rows where they were until something
 * else needs the room. The write-ahead log has them until it is folded into the file.
 */
export function overwriteDeleted(db: DatabaseSync): void {
  db.exec('VACUUM');
}
