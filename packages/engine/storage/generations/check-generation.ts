import { existsSync } from 'node:fs';
import type { DatabaseSync } from 'node:sqlite';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { AppError, type ErrorDetails } from '#shared/errors/app-error.ts';
import { inspectSchema, readSchemaVersion, type SchemaInspection } from '../inspect-schema.ts';
import { isSqliteCorruptionError, refusingUnreadable } from '../managed-store.ts';
import { all, get } from '../query.ts';
import { COPY_INTO_EMPTY, type StoreKey } from '../refusals.ts';
import { WORKSPACE_SCHEMA_DEFINITION } from '../schema/workspace-schema.ts';
import type { SchemaDefinition } from '../schema-definition.ts';
import { APPLICATION_IDS, integrityCheck, openDatabase } from '../sqlite-file.ts';
import {
  GENERATION_ID,
  OLDEST_UPGRADABLE_WORKSPACE_SCHEMA,
  WORKSPACE_ID,
  WORKSPACE_SCHEMA_VERSION,
} from '../workspace/workspace-store.ts';
import { generationRelPath } from './generation-files.ts';

/** Opens a store's file for reading only. One that nobody has open is left without a trace. */
export function openToRead(file: string, store: StoreKey = 'workspace'): DatabaseSync {
  const applicationId = APPLICATION_IDS[store];
  // What a killed process had half-written can't be undone by reading.
  if (existsSync(`${file}-journal`)) openDatabase(file, { applicationId, create: false }).close();
  return openDatabase(file, {
    applicationId,
    create: false,
    readOnly: true,
    cacheKib: 4096,
    // A write-ahead log stands beside a database that is in use, or whose last user was killed.
    immutable: !existsSync(`${file}-wal`),
  });
}

/** What a generation needs to reach this build's schema. */
export function inspectGenerationFile(
  file: string,
  def: SchemaDefinition,
  relPath: string,
): SchemaInspection {
  return refusingUnreadable(def, relPath, 'open', () => {
    using db = openToRead(file);
    return inspectSchema(db, def);
  });
}

/** Checks a whole generation: sound, of a schema this build knows, and the very one that is expected. */
export function verifyGenerationFile(
  file: string,
  expectedWorkspaceId: string,
  expectedGenerationId: string,
  maxSupportedSchema = WORKSPACE_SCHEMA_VERSION,
): number {
  if (!existsSync(file)) {
    refuse('Generation database file is missing.', { generationId: expectedGenerationId });
  }
  const relPath = generationRelPath(expectedGenerationId);
  using db = refusingUnreadable(WORKSPACE_SCHEMA_DEFINITION, relPath, 'open', () => openToRead(file));
  const damaged = {
    reason: 'store_corrupt',
    store: 'workspace',
    file: relPath,
    recovery: ['restore_backup'],
  };
  const checks = integrityProblems(db);
  if (checks.length > 0) refuse('Generation database failed PRAGMA integrity_check.', { ...damaged, checks });
  const violationCount = all(db, 'PRAGMA foreign_key_check').length;
  if (violationCount > 0) {
    refuse('Generation database failed PRAGMA foreign_key_check.', { ...damaged, violationCount });
  }
  const version = readSchemaVersion(db);
  if (version < OLDEST_UPGRADABLE_WORKSPACE_SCHEMA || version > maxSupportedSchema) {
    refuse(`Generation schema version ${version} is unsupported.`, { version, maxSupportedSchema });
  }
  const { workspaceId, generationId } = readIdentity(db);
  if (workspaceId !== expectedWorkspaceId || generationId !== expectedGenerationId) {
    refuse('Generation database identity does not match control authority.', {
      expectedWorkspaceId,
      actualWorkspaceId: workspaceId,
      expectedGenerationId,
      actualGenerationId: generationId,
    });
  }
  return version;
}

/** What the full check finds wrong, also when the damage ends the check itself; nothing for a sound database. */
export function integrityProblems(db: DatabaseSync): string[] {
  try {
    const rows = integrityCheck(db);
    return rows.length === 1 && rows[0] === 'ok' ? [] : rows;
  } catch (error) {
    if (!isSqliteCorruptionError(error)) throw error;
    return [(error as Error).message];
  }
}

function readIdentity(db: DatabaseSync): { workspaceId: string | null; generationId: string | null } {
  return get(
    db,
    `SELECT max(value) FILTER (WHERE key = '${WORKSPACE_ID}') AS workspaceId,
       max(value) FILTER (WHERE key = '${GENERATION_ID}') AS generationId
     FROM workspace_meta`,
  )!;
}

function refuse(message: string, details: ErrorDetails): never {
  throw new AppError(
    'storage_unavailable',
    message,
    details,
    `Restore the workspace from a ${PRODUCT_NAME} backup. Keep the damaged file for diagnosis rather than deleting it. ${COPY_INTO_EMPTY}`,
  );
}
