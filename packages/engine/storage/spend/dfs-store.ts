import { basename } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { openManagedStore, resolveStoreOptions, type StoreOpenOptions } from '../managed-store.ts';
import type { MigrationResult } from '../migrate.ts';
import { DFS_SCHEMA_DEFINITION } from '../schema/dfs-schema.ts';
import { APPLICATION_IDS, DEFAULT_CACHE_KIB } from '../sqlite-file.ts';

/**
 * The open spend database: what was bought from DataForSEO, what it cost and what is still owed. What can be
 * read and written stands in this folder, a file for each family of records, as functions that take the store
 * first.
 */
export class DfsStore {
  readonly db: DatabaseSync;
  /** What opening did to the file; null when opened read-only. */
  readonly migration: MigrationResult | null;
  /**
   * Dates and expires cached answers and pending tasks. Money is dated by the system's clock; where the two are on different
   * days, what was spent on either counts under the caps.
   */
  nowFn: () => Date = () => new Date();

  constructor(filePath: string, options: StoreOpenOptions | boolean = {}) {
    const { schema, file, ...opening } = resolveStoreOptions(options);
    const { db, migration } = openManagedStore(filePath, {
      ...opening,
      def: schema ?? DFS_SCHEMA_DEFINITION,
      file: file ?? basename(filePath),
      applicationId: APPLICATION_IDS.dfs,
      cacheKib: DEFAULT_CACHE_KIB.dfs,
      // An index that lacks a reservation would let money be spent past its cap.
      checkIndexes: true,
      migrateExisting: true,
    });
    this.db = db;
    this.migration = migration;
  }

  useClock(clock: () => Date): void {
    this.nowFn = clock;
  }

  close(): void {
    this.db.close();
  }
}
