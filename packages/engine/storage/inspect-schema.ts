/*
 * Compares a database with its schema definition by queries alone and reports how far apart they
 * are. The version comes from the file's header, or from the legacy table where the header still
 * holds 0; it decides between refusal, baseline and steps, and views and triggers are compared by
 * their SQL. Callers pass the result to the assertion before they migrate, because a refused
 * database is only described here, not thrown on.
 */
import type { DatabaseSync } from 'node:sqlite';
import { all, get, pragma } from './query.ts';
import { SchemaTooNewError, SchemaTooOldError, type StoreKey } from './refusals.ts';
import {
  canonicalDerivedSql,
  type SchemaDefinition,
  type SchemaStep,
  schemaTargetVersion,
  validateSchemaDefinition,
} from './schema-definition.ts';

/** What one database needs to reach its definition, read without changing anything. */
export interface SchemaInspection {
  store: StoreKey;
  userVersion: number;
  /** The marker of databases written before versions were kept in the file's header. */
  legacyVersion: number | null;
  version: number;
  targetVersion: number;
  isEmpty: boolean;
  needsBaseline: boolean;
  pendingSteps: SchemaStep[];
  derivedStale: boolean;
  pending: boolean;
  status: 'empty' | 'too_new' | 'too_old' | 'current' | 'behind';
}

export interface StoredDerivedObject {
  type: 'view' | 'trigger';
  name: string;
  sql: string;
}

/** The version in the file's header, which every migration raises; 0 where none ever has. */
export function readUserVersion(db: DatabaseSync): number {
  return Number(pragma(db, 'user_version'));
}

export function readSchemaVersion(db: DatabaseSync): number {
  return readUserVersion(db) || (readLegacyVersion(db) ?? 0);
}

export function inspectSchema(db: DatabaseSync, def: SchemaDefinition): SchemaInspection {
  validateSchemaDefinition(def);
  const targetVersion = schemaTargetVersion(def);
  const userVersion = readUserVersion(db);
  const legacyVersion = readLegacyVersion(db);
  // A raised header version counts as content even when no table exists.
  const isEmpty = userVersion === 0 && !hasTables(db);
  const version = isEmpty ? 0 : userVersion || (legacyVersion ?? 0);

  const plan = { store: def.store, userVersion, legacyVersion, version, targetVersion, isEmpty };
  const nothing = { needsBaseline: false, pendingSteps: [], derivedStale: false, pending: false };
  // Both refusals report nothing pending, so `pending: false` alone doesn't mean up to date: look
  // at the status too.
  if (!isEmpty && version > targetVersion) return { ...plan, ...nothing, status: 'too_new' };
  if (!isEmpty && version < def.oldestAdoptableVersion) return { ...plan, ...nothing, status: 'too_old' };

  const needsBaseline = isEmpty || userVersion === 0 || version < def.baselineVersion;
  // The baseline covers every step up to its own version. With baseline 1 and a step 2, version 0
  // gives max(0, 1) = 1, so step 2 follows the baseline; at version 2 nothing is left.
  const pendingSteps = def.steps.filter((step) => step.version > Math.max(version, def.baselineVersion));
  const derivedStale = derivedIsStale(db, def);
  const behind = needsBaseline || pendingSteps.length > 0;
  // Stale views or triggers alone leave the status 'current' but set `pending`, so a store that
  // may not migrate is still refused.
  return {
    ...plan,
    needsBaseline,
    pendingSteps,
    derivedStale,
    pending: behind || derivedStale || userVersion !== targetVersion,
    status: isEmpty ? 'empty' : behind ? 'behind' : 'current',
  };
}

/** Refuses a database that this build can't bring to its own version. */
export function assertSchemaOpenable(
  inspection: SchemaInspection,
  def: SchemaDefinition,
  file: string,
): void {
  const { status, version, targetVersion } = inspection;
  if (status === 'too_new') throw new SchemaTooNewError(def.store, file, version, targetVersion);
  if (status === 'too_old') throw new SchemaTooOldError(def.store, file, version, def.oldestAdoptableVersion);
}

/** Whether the stored views and triggers differ from the definition's. */
export function derivedIsStale(db: DatabaseSync, def: SchemaDefinition): boolean {
  const stored = new Map(storedDerivedObjects(db).map((object) => [object.name, object]));
  // The sizes catch leftovers that the definition no longer has. A missing object fails on its
  // type, before its SQL is read.
  return (
    stored.size !== def.derived.length ||
    def.derived.some(({ type, name, sql }) => {
      const found = stored.get(name);
      return found?.type !== type || canonicalDerivedSql(found.sql) !== canonicalDerivedSql(sql);
    })
  );
}

/**
 * Triggers come first, since `type = 'view'` is 0 for them. The underscore is escaped because LIKE
 * would otherwise let it match any character.
 */
export function storedDerivedObjects(db: DatabaseSync): StoredDerivedObject[] {
  return all(
    db,
    `SELECT type, name, sql FROM sqlite_schema
     WHERE type IN ('view', 'trigger') AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\'
     ORDER BY type = 'view', rowid`,
  );
}

export function hasTable(db: DatabaseSync, name: string): boolean {
  return get(db, `SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name = :name`, { name }) !== null;
}

function hasTables(db: DatabaseSync): boolean {
  const sql = `SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' LIMIT 1`;
  return get(db, sql) !== null;
}

/**
 * On an empty table max() still returns one row, holding null, so that reads the same as no table.
 */
function readLegacyVersion(db: DatabaseSync): number | null {
  if (!hasTable(db, 'schema_version')) return null;
  return (
    get<{ version: number | null }>(db, 'SELECT max(version) AS version FROM schema_version')?.version ?? null
  );
}
