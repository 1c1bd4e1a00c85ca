import { basename } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { openManagedStore, resolveStoreOptions, type StoreOpenOptions } from '../managed-store.ts';
import type { MigrationResult } from '../migrate.ts';
import { GSC_SCHEMA_DEFINITION } from '../schema/gsc-schema.ts';
import { APPLICATION_IDS, DEFAULT_CACHE_KIB } from '../sqlite-file.ts';

/**
 * The open Search Console warehouse. What can be read and written stands in this folder, a file for each family
 * of records, as functions that take the store first.
 */
export class GscStore {
  readonly db: DatabaseSync;
  /** What opening did to the file; null when opened read-only. */
  readonly migration: MigrationResult | null;

  constructor(filePath: string, options: StoreOpenOptions | boolean = {}) {
    const { schema, file, ...opening } = resolveStoreOptions(options);
    const { db, migration } = openManagedStore(filePath, {
      ...opening,
      def: schema ?? GSC_SCHEMA_DEFINITION,
      file: file ?? basename(filePath),
      applicationId: APPLICATION_IDS.gsc,
      cacheKib: DEFAULT_CACHE_KIB.gsc,
    });
    this.db = db;
    this.migration = migration;
  }

  close(): void {
    this.db.close();
  }
}
