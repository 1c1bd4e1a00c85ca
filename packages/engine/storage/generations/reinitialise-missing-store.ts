/*
 * Replaces one missing or empty store with a new one while holding the data directory's lock, and
 * records that in the control database. The order matters: the name is checked first, then the
 * lock is taken, the control database is opened and asked for the active generation, and only then
 * is the store's own file examined and created. Any refusal comes before the store is touched.
 */
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { getAuthority, type WorkspaceAuthority } from '../control/authority.ts';
import { ControlStore } from '../control/control-store.ts';
import { getConfig, setConfig } from '../control/service-config.ts';
import { type DataDirLayout, generationDbPath, layoutFor } from '../data-dir.ts';
import { inspectSchema } from '../inspect-schema.ts';
import { fileState, refusingUnreadable } from '../managed-store.ts';
import { type SchemaDefinition, schemaTargetVersion } from '../schema-definition.ts';
import { DfsStore } from '../spend/dfs-store.ts';
import { GscStore } from '../warehouse/gsc-store.ts';
import { openToRead } from './check-generation.ts';
import { type ClaimOptions, claimDataDir } from './claim-data-dir.ts';
import { generationRelPath } from './generation-files.ts';
import { createActiveGeneration, STORAGE_BOOTSTRAP_CONFIG_KEY } from './open-stores.ts';
import { DEFAULT_WORKSPACE_SCHEMAS, type WorkspaceSchemas } from './workspace-schemas.ts';

/** Begins the settings that keep when a lost store was last started again empty, one for each store. */
export const STORAGE_REINITIALISED_CONFIG_PREFIX = 'storage.reinitialised.';

export type ReplaceableStore = 'dfs' | 'gsc' | 'workspace';

export type ReinitialiseOptions = { store: ReplaceableStore } & ClaimOptions &
  Optional<{ dataDir: string; schemas: Partial<WorkspaceSchemas> }>;

export interface ReinitialisedStore {
  store: ReplaceableStore;
  file: string;
  /** Null for the stores that have no generations. */
  generationId: string | null;
  schemaVersion: number;
  reinitialisedAt: string;
}

/** Starts one lost store again, empty, because its owner asked for that. One that still holds data is left alone. */
export async function reinitialiseMissingStore({
  store,
  ...options
}: ReinitialiseOptions): Promise<ReinitialisedStore> {
  assertReplaceable(store);
  const layout = layoutFor(options.dataDir);
  const schemas = { ...DEFAULT_WORKSPACE_SCHEMAS, ...options.schemas };
  const lock = await claimDataDir(layout, options, 'Stop the running daemon before reinitialising a store.');
  // Disposal runs in reverse order, also when something throws: the control database is closed
  // first and the lock released last, so no other process gets in while it is still open.
  using claimed = new DisposableStack();
  claimed.defer(() => lock?.release());
  const control = claimed.adopt(
    new ControlStore(layout.controlDb, { create: false, quickCheck: true, schema: schemas.control }),
    (opened) => opened.close(),
  );
  const authority = getAuthority(control);
  // Without an authority there is no active generation to name the workspace file, and a pending
  // first start still has its own stores to create.
  if (!authority || getConfig(control, STORAGE_BOOTSTRAP_CONFIG_KEY) === 'pending') {
    throw new AppError(
      'conflict',
      'This workspace has not finished its first start, so there is nothing to reinitialise; open it normally.',
      { store },
    );
  }

  const { path, file, generationId } = locate(store, layout, authority);
  const schema = schemas[store];
  // A state other than null already means there is nothing to keep, so the file is opened only
  // when it has contents. A database that opens but has an empty schema passes too and is started
  // again.
  if (fileState(path) === null && holdsData(path, schema, file)) {
    throw new AppError(
      'conflict',
      `${file} still exists and holds data, so it was not replaced. Reinitialising is only for a store that is missing or empty.`,
      { store, file },
    );
  }
  // A workspace store belongs to the generation that is already active, so the authority keeps its
  // generation id. The other two are created by opening them, and closed straight away.
  if (store === 'workspace') createActiveGeneration(layout, authority, schema);
  else new (store === 'dfs' ? DfsStore : GscStore)(path, { schema }).close();

  const reinitialisedAt = isoUtcNow();
  const record = JSON.stringify({ at: reinitialisedAt, file, generationId });
  // Written only after the store exists, so a failed creation leaves no record. For dfs the key is
  // storage.reinitialised.dfs.
  setConfig(control, STORAGE_REINITIALISED_CONFIG_PREFIX + store, record);
  return { store, file, generationId, schemaVersion: schemaTargetVersion(schema), reinitialisedAt };
}

/**
 * Takes a plain string because a caller's value may not have been checked against the type.
 */
function assertReplaceable(store: string): void {
  if (['dfs', 'gsc', 'workspace'].includes(store)) return;
  const message =
    store === 'control'
      ? 'control.db holds the workspace identity and cannot be reinitialised; restore it from a backup.'
      : `Unknown store "${store}". Expected dfs, gsc or workspace.`;
  throw new AppError('invalid_input', message, { store });
}

/**
 * With g0001 active, 'workspace' gives generations/g0001/workspace.db and that id; 'dfs' gives
 * layout.dfsDb, the name dfs.db and null.
 */
function locate(
  store: ReplaceableStore,
  layout: DataDirLayout,
  { active_generation_id: active }: WorkspaceAuthority,
): { path: string; file: string; generationId: string | null } {
  return store === 'workspace'
    ? { path: generationDbPath(layout, active), file: generationRelPath(active), generationId: active }
    : { path: layout[`${store}Db`], file: `${store}.db`, generationId: null };
}

function holdsData(path: string, schema: SchemaDefinition, file: string): boolean {
  return refusingUnreadable(schema, file, 'open', () => {
    // Closed when the callback ends, so this connection is gone before a new store is created at
    // the same path.
    using db = openToRead(path, schema.store);
    return !inspectSchema(db, schema).isEmpty;
  });
}
