import type { DatabaseSync } from 'node:sqlite';
import { pragma } from '../query.ts';
import { APPLICATION_IDS, openDatabase } from '../sqlite-file.ts';

/**
 * Refuses every write to an open workspace as busy until disposed of, while reading goes on. Fails as busy itself
 * when something else is writing.
 */
export function holdWrites(db: DatabaseSync): Disposable {
  const holder = openDatabase(db.location()!, {
    applicationId: APPLICATION_IDS.workspace,
    create: false,
    busyTimeoutMs: 0,
  });
  try {
    holder.exec('BEGIN IMMEDIATE');
  } catch (error) {
    holder.close();
    throw error;
  }
  const timeout = pragma(db, 'busy_timeout');
  // A write that waited would stop the event loop, and with it the copying that it waits for.
  db.exec('PRAGMA busy_timeout = 0');
  return {
    [Symbol.dispose]() {
      holder.close();
      if (db.isOpen) db.exec(`PRAGMA busy_timeout = ${timeout}`);
    },
  };
}
