import { statSync } from 'node:fs';
import type { DatabaseSync } from 'node:sqlite';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { assertSchemaOpenable, inspectSchema, type SchemaInspection } from './inspect-schema.ts';
import { type MigrationHooks, type MigrationResult, migrateInPlace } from './migrate.ts';
import { all } from './query.ts';
import {
  type DatabaseCheck,
  MigrationRequiredError,
  type MissingStore,
  StoreCorruptError,
  StoreMissingError,
} from './refusals.ts';
import type { SchemaDefinition } from './schema-definition.ts';
import { openDatabase } from './sqlite-file.ts';

/** What a store's constructor takes; a lone boolean means read-only. */
export interface StoreOpenOptions {
  readOnly?: boolean;
  create?: boolean;
  quickCheck?: boolean;
  /** A definition to use in place of the store's own. */
  schema?: SchemaDefinition;
  /** The file name to show in messages. */
  file?: string;
  migrateExisting?: boolean;
}

export interface ResolvedStoreOptions {
  readOnly: boolean;
  create: boolean;
  quickCheck: boolean;
  schema: SchemaDefinition | undefined;
  file: string | undefined;
  migrateExisting: boolean;
}

export interface ManagedStoreOptions {
  def: SchemaDefinition;
  file: string;
  applicationId: number;
  cacheKib: number;
  readOnly: boolean;
  create: boolean;
  quickCheck: boolean;
  /** Has the check compare the indexes with their tables as well. */
  checkIndexes?: boolean;
  migrateExisting: boolean;
  hooks?: MigrationHooks;
}

export interface OpenedStore {
  db: DatabaseSync;
  /** The schema as it stood before any migration. */
  inspection: SchemaInspection;
  migration: MigrationResult | null;
}

/** Why a sound database is not the store it should be. */
const FOREIGN_REASONS: ReadonlySet<unknown> = new Set(['foreign_database', 'application_id_mismatch']);

export function resolveStoreOptions(options: StoreOpenOptions | boolean = {}): ResolvedStoreOptions {
  const given = typeof options === 'boolean' ? { readOnly: options } : options;
  const readOnly = given.readOnly ?? false;
  return {
    readOnly,
    create: given.create ?? !readOnly,
    quickCheck: given.quickCheck ?? false,
    schema: given.schema,
    file: given.file,
    migrateExisting: given.migrateExisting ?? true,
  };
}

/** Opens a store's file, or refuses with a reason and changes nothing. */
export function openManagedStore(filePath: string, options: ManagedStoreOptions): OpenedStore {
  const { def, file, applicationId, cacheKib, readOnly, migrateExisting, hooks } = options;
  const create = options.create && !readOnly;
  if (!create) assertHasContent(filePath, def, file);
  const db = refusingUnreadable(def, file, 'open', () =>
    openDatabase(filePath, { applicationId, create, readOnly, cacheKib }),
  );
  try {
    if (options.quickCheck) {
      assertSound(db, def, file, options.checkIndexes ? 'integrity_check' : 'quick_check');
    }
    const inspection = refusingUnreadable(def, file, 'open', () => inspectSchema(db, def));
    assertSchemaOpenable(inspection, def, file);
    if (readOnly) return { db, inspection, migration: null };
    if (inspection.isEmpty && !create)
      throw new StoreMissingError([{ store: def.store, file, state: 'empty' }]);
    if (!inspection.isEmpty && inspection.pending && !migrateExisting) {
      throw new MigrationRequiredError(def.store, file, inspection.version, inspection.targetVersion);
    }
    const migration = migrateInPlace(db, def, { file, allowCreate: create, ...(hooks && { hooks }) });
    return { db, inspection, migration };
  } catch (error) {
    db.close();
    throw error;
  }
}

/** What SQLite's quick check found wrong; nothing for a sound database. */
export function quickCheckProblems(db: DatabaseSync): string[] {
  return problemsFound(db, 'quick_check');
}

/** What one of SQLite's checks found wrong; nothing for a sound database. */
function problemsFound(db: DatabaseSync, check: DatabaseCheck): string[] {
  const rows = all<Record<string, string>>(db, `PRAGMA ${check}`).map((row) => row[check]!);
  return rows.length === 1 && rows[0] === 'ok' ? [] : rows;
}

/** Whether an error means that the file is damaged or no SQLite database at all. */
export function isSqliteCorruptionError(error: unknown): boolean {
  const { errcode, message } = (error ?? {}) as { errcode?: unknown; message?: unknown };
  if (typeof errcode === 'number' && [11, 26].includes(errcode & 0xff)) return true;
  return (
    typeof message === 'string' &&
    /file is not a database|database disk image is malformed|malformed database schema/i.test(message)
  );
}

/** What is missing at a path, or null when a file with content is there. */
export function fileState(filePath: string): MissingStore['state'] | null {
  const size = statSync(filePath, { throwIfNoEntry: false })?.size;
  if (size === undefined) return 'absent';
  return size === 0 ? 'empty' : null;
}

function assertHasContent(filePath: string, def: SchemaDefinition, file: string): void {
  const state = fileState(filePath);
  if (state) throw new StoreMissingError([{ store: def.store, file, state }]);
}

function assertSound(db: DatabaseSync, def: SchemaDefinition, file: string, check: DatabaseCheck): void {
  const problems = refusingUnreadable(def, file, check, () => problemsFound(db, check));
  if (problems.length > 0) throw new StoreCorruptError(def.store, file, problems, check);
}

/** Turns the failure of reading a file that is damaged, or not this store's, into a refusal that names it. */
export function refusingUnreadable<Result>(
  def: SchemaDefinition,
  file: string,
  check: 'open' | DatabaseCheck,
  fn: () => Result,
): Result {
  try {
    return fn();
  } catch (error) {
    if (isSqliteCorruptionError(error)) {
      throw new StoreCorruptError(def.store, file, [(error as Error).message], check);
    }
    if (!(error instanceof AppError) || !FOREIGN_REASONS.has(error.details.reason)) throw error;
    throw new AppError(
      error.code,
      error.message,
      { ...error.details, store: def.store, file },
      `Restore ${file} from a ${PRODUCT_NAME} backup. Keep the file that is in its place: it may be another program's.`,
    );
  }
}
