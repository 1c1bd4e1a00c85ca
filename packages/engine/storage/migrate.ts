import type { DatabaseSync } from 'node:sqlite';
import { AppError } from '#shared/errors/app-error.ts';
import {
  assertSchemaOpenable,
  hasTable,
  inspectSchema,
  type SchemaInspection,
  storedDerivedObjects,
} from './inspect-schema.ts';
import { all, pragma, run } from './query.ts';
import {
  type FailedStep,
  MigrationFailedError,
  SchemaTooNewError,
  SchemaTooOldError,
  type StoreKey,
  StoreMissingError,
} from './refusals.ts';
import type { SchemaDefinition } from './schema-definition.ts';
import { writeTx } from './write-tx.ts';

export interface MigrationHooks {
  /** Runs inside the transaction, after the last step and before views and triggers come back. */
  afterSteps?: (db: DatabaseSync) => void;
}

/** Kept by the caller, so that a failure can name the step that was running. */
export interface MigrationProgress {
  step: FailedStep | null;
}

export interface MigrationResult {
  store: StoreKey;
  fromVersion: number;
  toVersion: number;
  created: boolean;
  /** The database held tables from before versions were kept in the file's header. */
  adopted: boolean;
  appliedSteps: number[];
  derivedRebuilt: boolean;
  changed: boolean;
}

export interface MigrateOptions {
  /** The file as shown in messages. */
  file: string;
  allowCreate?: boolean;
  hooks?: MigrationHooks;
}

/** Applies an inspection's plan. The caller holds a write transaction, begun with foreign keys off. */
export function applySchemaPlan(
  db: DatabaseSync,
  def: SchemaDefinition,
  inspection: SchemaInspection,
  hooks: MigrationHooks = {},
  progress: MigrationProgress = { step: null },
): MigrationResult {
  if (!db.isTransaction)
    throw new AppError('internal', 'applySchemaPlan must run inside a write transaction.');
  const { status, targetVersion, userVersion, isEmpty } = inspection;
  if (status === 'too_new' || status === 'too_old') {
    throw new AppError('internal', `Refusing to migrate ${def.store} at status ${status}.`);
  }
  dropDerivedObjects(db);
  if (inspection.needsBaseline) {
    progress.step = { version: def.baselineVersion, name: 'baseline schema' };
    def.baseline(db);
  }
  for (const step of inspection.pendingSteps) {
    progress.step = { version: step.version, name: step.name };
    step.up(db);
  }
  progress.step = null;
  hooks.afterSteps?.(db);
  for (const { sql } of def.derived) db.exec(sql);
  db.exec(`PRAGMA user_version = ${targetVersion}`);
  if (hasTable(db, 'schema_version')) {
    run(db, 'INSERT OR IGNORE INTO schema_version (version) VALUES (:targetVersion)', { targetVersion });
  }
  return {
    store: def.store,
    fromVersion: inspection.version,
    toVersion: targetVersion,
    created: isEmpty,
    adopted: !isEmpty && userVersion === 0,
    appliedSteps: inspection.pendingSteps.map((step) => step.version),
    derivedRebuilt: true,
    changed: true,
  };
}

/** Brings a writable database to its definition's version in one transaction, or leaves it as it was. */
export function migrateInPlace(
  db: DatabaseSync,
  def: SchemaDefinition,
  { file, allowCreate = true, hooks = {} }: MigrateOptions,
): MigrationResult {
  let inspection = inspectSchema(db, def);
  assertSchemaOpenable(inspection, def, file);
  if (inspection.isEmpty && !allowCreate)
    throw new StoreMissingError([{ store: def.store, file, state: 'empty' }]);
  if (!inspection.pending) return unchanged(inspection);
  if (db.isTransaction) throw new AppError('internal', `Cannot migrate ${file} inside an open transaction.`);

  const progress: MigrationProgress = { step: null };
  try {
    return withoutForeignKeys(db, () =>
      writeTx(db, () => {
        // Another process may have migrated the file since the first look.
        inspection = inspectSchema(db, def);
        assertSchemaOpenable(inspection, def, file);
        const result = applySchemaPlan(db, def, inspection, hooks, progress);
        assertForeignKeys(db, `${file} failed foreign_key_check after migration.`);
        return result;
      }),
    );
  } catch (cause) {
    if (cause instanceof SchemaTooNewError || cause instanceof SchemaTooOldError) throw cause;
    const { version: fromVersion, targetVersion: toVersion } = inspection;
    throw new MigrationFailedError({
      store: def.store,
      file,
      fromVersion,
      toVersion,
      failedStep: progress.step,
      cause,
    });
  }
}

/** SQLite ignores the foreign-key switch inside a transaction, and rebuilding a table needs it off. */
export function withoutForeignKeys<Result>(db: DatabaseSync, fn: () => Result): Result {
  const enforced = pragma(db, 'foreign_keys') === 1;
  db.exec('PRAGMA foreign_keys = OFF');
  try {
    return fn();
  } finally {
    if (enforced) db.exec('PRAGMA foreign_keys = ON');
  }
}

export function assertForeignKeys(db: DatabaseSync, message: string): void {
  const violationCount = all(db, 'PRAGMA foreign_key_check').length;
  if (violationCount > 0) throw new AppError('storage_unavailable', message, { violationCount });
}

function dropDerivedObjects(db: DatabaseSync): void {
  for (const { type, name } of storedDerivedObjects(db)) {
    db.exec(`DROP ${type} IF EXISTS "${name.replaceAll('"', '""')}"`);
  }
}

function unchanged(inspection: SchemaInspection): MigrationResult {
  return {
    store: inspection.store,
    fromVersion: inspection.version,
    toVersion: inspection.version,
    created: false,
    adopted: false,
    appliedSteps: [],
    derivedRebuilt: false,
    changed: false,
  };
}
