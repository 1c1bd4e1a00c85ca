import { basename } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { openManagedStore, resolveStoreOptions, type StoreOpenOptions } from '../managed-store.ts';
import type { MigrationResult } from '../migrate.ts';
import { CONTROL_SCHEMA_DEFINITION } from '../schema/control-schema.ts';
import { APPLICATION_IDS, DEFAULT_CACHE_KIB } from '../sqlite-file.ts';

/**
 * The open control database: which workspace a data directory holds, and who may act on it. What can be read and
 * written stands in this folder, a file for each family of records, as functions that take the store first.
 */
export class ControlStore {
  readonly db: DatabaseSync;
  /** What opening did to the file; null when opened read-only. */
  readonly migration: MigrationResult | null;

  constructor(filePath: string, options: StoreOpenOptions | boolean = {}) {
    const { schema, file, ...opening } = resolveStoreOptions(options);
    const { db, migration } = openManagedStore(filePath, {
      ...opening,
      def: schema ?? CONTROL_SCHEMA_DEFINITION,
      file: file ?? basename(filePath),
      applicationId: APPLICATION_IDS.control,
      cacheKib: DEFAULT_CACHE_KIB.control,
      migrateExisting: true,
    });
    this.db = db;
    this.migration = migration;
  }

  close(): void {
    this.db.close();
  }
}
