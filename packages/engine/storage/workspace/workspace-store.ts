/*
 * Opens the SQLite file of a workspace generation and ties it to a workspace id and a generation
 * id, kept as two rows of `workspace_meta`. There are two ways in: `initialiseWorkspaceDb` makes a
 * finished file and closes it, while the `WorkspaceStore` constructor opens one, adds ids that are
 * missing and then compares them. Both go through `openManagedStore` with upgrades in place turned
 * off. Later writes to the metadata each run in `writeTx`.
 */
import type { DatabaseSync } from 'node:sqlite';
import { AppError } from '#shared/errors/app-error.ts';
import { readSchemaVersion } from '../inspect-schema.ts';
import { openManagedStore, resolveStoreOptions, type StoreOpenOptions } from '../managed-store.ts';
import type { MigrationResult } from '../migrate.ts';
import { get, run } from '../query.ts';
import { WORKSPACE_SCHEMA_DEFINITION } from '../schema/workspace-schema.ts';
import type { SchemaDefinition } from '../schema-definition.ts';
import { schemaTargetVersion } from '../schema-definition.ts';
import { APPLICATION_IDS, DEFAULT_CACHE_KIB } from '../sqlite-file.ts';
import { writeTx } from '../write-tx.ts';

export const WORKSPACE_SCHEMA_VERSION = schemaTargetVersion(WORKSPACE_SCHEMA_DEFINITION);
export const OLDEST_UPGRADABLE_WORKSPACE_SCHEMA = WORKSPACE_SCHEMA_DEFINITION.oldestAdoptableVersion;

export const WORKSPACE_ID = 'workspace.id';
export const GENERATION_ID = 'workspace.generation_id';

export interface WorkspaceStoreOptions extends StoreOpenOptions {
  /** Checked against the file when both are given. */
  workspaceId?: string;
  generationId?: string;
}

/**
 * The open database of one workspace generation. What can be read and written stands in this folder, a file
 * for each family of records, as functions that take the store first.
 */
export class WorkspaceStore {
  readonly db: DatabaseSync;
  readonly filePath: string;
  /** What opening did to the file; null when opened read-only. */
  readonly migration: MigrationResult | null;

  constructor(filePath: string, options: WorkspaceStoreOptions | boolean = {}) {
    // `schema` and `file` are taken out because they are passed on under defaults of their own;
    // the rest is spread as it is.
    const { schema, file, ...opening } = resolveStoreOptions(options);
    const { workspaceId, generationId } = typeof options === 'boolean' ? {} : options;
    // Both ids or neither: with one missing or empty, the file is opened without completing or
    // checking anything.
    const identity = workspaceId && generationId ? { workspaceId, generationId } : null;
    // The order matters: what follows the spread replaces the caller's value, as with
    // `migrateExisting`.
    const { db, migration } = openManagedStore(filePath, {
      ...opening,
      def: schema ?? WORKSPACE_SCHEMA_DEFINITION,
      file: file ?? 'workspace.db',
      applicationId: APPLICATION_IDS.workspace,
      cacheKib: DEFAULT_CACHE_KIB.workspace,
      // A generation is upgraded on a copy only.
      migrateExisting: false,
      ...(identity && {
        hooks: {
          // Ids that the file already holds stay as they are, or the check below would compare the
          // caller's ids with themselves.
          afterSteps: (opened) =>
            insertWorkspaceIdentity(opened, identity.workspaceId, identity.generationId, false),
        },
      }),
    });
    this.db = db;
    this.filePath = filePath;
    this.migration = migration;
    if (!identity) return;
    // From here a failure must close the database, since a constructor that throws gives the
    // caller no store to close.
    try {
      // A read-only file can't be written, and one just created got its ids from the hook.
      if (!opening.readOnly && !migration?.created)
        this.#completeIdentity(identity.workspaceId, identity.generationId);
      this.verifyIdentity(identity.workspaceId, identity.generationId);
    } catch (error) {
      db.close();
      throw error;
    }
  }

  getSchemaVersion(): number {
    return readSchemaVersion(this.db);
  }

  getMeta(key: string): string | null {
    const row = get<{ value: string }>(this.db, 'SELECT value FROM workspace_meta WHERE key = :key', { key });
    return row?.value ?? null;
  }

  setMeta(key: string, value: string): void {
    // Inside a transaction that was opened without `joinWrites`, this throws, as `writeTx` begins
    // one of its own.
    writeTx(this.db, () =>
      run(
        this.db,
        `INSERT INTO workspace_meta (key, value) VALUES (:key, :value)
         ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
        { key, value },
      ),
    );
  }

  deleteMeta(key: string): void {
    // A key that isn't there is no error; nothing is deleted.
    writeTx(this.db, () => run(this.db, 'DELETE FROM workspace_meta WHERE key = :key', { key }));
  }

  /** Throws when the file belongs to another workspace or generation. */
  verifyIdentity(workspaceId: string, generationId: string): void {
    const actualWorkspaceId = this.getMeta(WORKSPACE_ID);
    const actualGenerationId = this.getMeta(GENERATION_ID);
    // An id missing from the file reads as null and so never matches.
    if (actualWorkspaceId === workspaceId && actualGenerationId === generationId) return;
    throw new AppError(
      'storage_unavailable',
      'Workspace database identity does not match control authority.',
      {
        expectedWorkspaceId: workspaceId,
        actualWorkspaceId,
        expectedGenerationId: generationId,
        actualGenerationId,
      },
    );
  }

  close(): void {
    this.db.close();
  }

  #completeIdentity(workspaceId: string, generationId: string): void {
    // A file with both ids needs no write transaction, so opening it doesn't wait for the write
    // lock.
    if (this.getMeta(WORKSPACE_ID) !== null && this.getMeta(GENERATION_ID) !== null) return;
    // Both ids are offered, but only the missing one is added. With w1 stored and no generation,
    // w2 and g0001 leave w1 and g0001, and `verifyIdentity` then refuses w2.
    writeTx(this.db, () => insertWorkspaceIdentity(this.db, workspaceId, generationId, false));
  }
}

/** Writes whose generation a file is, inside the caller's transaction. Without `overwrite`, what stands stays. */
export function insertWorkspaceIdentity(
  db: DatabaseSync,
  workspaceId: string,
  generationId: string,
  overwrite: boolean,
): void {
  // `excluded` is the row that the insert tried to add, so overwriting takes the new id.
  const conflict = overwrite ? 'UPDATE SET value = excluded.value' : 'NOTHING';
  run(
    db,
    `INSERT INTO workspace_meta (key, value)
     VALUES ('${WORKSPACE_ID}', :workspaceId), ('${GENERATION_ID}', :generationId)
     ON CONFLICT (key) DO ${conflict}`,
    { workspaceId, generationId },
  );
}

/** Creates a brand-new generation file that holds the whole schema and its identity. */
export function initialiseWorkspaceDb(
  filePath: string,
  workspaceId: string,
  generationId: string,
  schema: SchemaDefinition = WORKSPACE_SCHEMA_DEFINITION,
): void {
  const { db, inspection } = openManagedStore(filePath, {
    def: schema,
    file: 'workspace.db',
    applicationId: APPLICATION_IDS.workspace,
    cacheKib: DEFAULT_CACHE_KIB.workspace,
    readOnly: false,
    create: true,
    quickCheck: false,
    migrateExisting: false,
    hooks: { afterSteps: (opened) => insertWorkspaceIdentity(opened, workspaceId, generationId, true) },
  });
  try {
    // Opening succeeds on an existing database too, so the refusal has to be made here, from what
    // the inspection found.
    if (!inspection.isEmpty) {
      throw new AppError(
        'conflict',
        'Refusing to initialise a workspace generation that already holds a database.',
        { generationId },
      );
    }
    // Moves everything from the write-ahead log into the main file and empties the log, so that
    // the file is whole by itself.
    db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  } finally {
    // Runs after the refusal as well, so no connection stays open either way.
    db.close();
  }
}
