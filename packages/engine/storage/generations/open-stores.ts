import { existsSync, statSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import type { Optional } from '#shared/optional.ts';
import {
  ensureAuthority,
  getAuthority,
  switchActiveGeneration,
  type WorkspaceAuthority,
} from '../control/authority.ts';
import { ControlStore } from '../control/control-store.ts';
import { ALL_TRANSITIONS, listTransitions } from '../control/generation-transitions.ts';
import { getConfig, setConfig } from '../control/service-config.ts';
import { type DataDirLayout, generationDbPath } from '../data-dir.ts';
import { assertSchemaOpenable } from '../inspect-schema.ts';
import { fileState } from '../managed-store.ts';
import { createPrivateFolder } from '../private-folder.ts';
import { quietly } from '../quietly.ts';
import { type MissingStore, StoreCorruptError, StoreMissingError } from '../refusals.ts';
import { type SchemaDefinition, schemaTargetVersion } from '../schema-definition.ts';
import { DfsStore } from '../spend/dfs-store.ts';
import { GscStore } from '../warehouse/gsc-store.ts';
import { initialiseWorkspaceDb, WorkspaceStore } from '../workspace/workspace-store.ts';
import { inspectGenerationFile, verifyGenerationFile } from './check-generation.ts';
import { runCopiedGenerationUpgrade } from './copied-upgrade.ts';
import { existingStoreFiles, generationRelPath, listGenerationIds } from './generation-files.ts';
import { rollbackFolders } from './interrupted-restore.ts';
import { knownDamage } from './known-damage.ts';
import { reconcileTransitions } from './reconcile-transitions.ts';
import type { WorkspaceSchemas } from './workspace-schemas.ts';

/** Says whether the workspace's first start is over: "pending" or "complete". Older workspaces lack it. */
export const STORAGE_BOOTSTRAP_CONFIG_KEY = 'storage.bootstrap';

export type OpenStoresOptions = Optional<{
  /** Look for damage in the databases that are migrated in place. */
  quickCheck: boolean;
  /** Whether that includes the warehouse, which grows far larger than the others. */
  quickCheckWarehouse: boolean;
  /** The name of a new workspace's first generation. */
  initialGenerationId: string;
}>;

export interface OpenStores {
  control: ControlStore;
  dfs: DfsStore;
  gsc: GscStore;
  workspace: WorkspaceStore;
  authority: WorkspaceAuthority;
  /** Present only when this was the workspace's first start; it exists nowhere else. */
  mintedOwnerToken?: string;
}

/**
 * Opens the stores of a data directory whose lock is held. A first start creates them all, and goes on where an
 * interrupted one stopped; from then on a store that is missing is refused and never made again.
 */
export async function openStores(
  layout: DataDirLayout,
  schemas: WorkspaceSchemas,
  { quickCheck = true, quickCheckWarehouse = quickCheck, initialGenerationId }: OpenStoresOptions,
): Promise<OpenStores> {
  using opened = new DisposableStack();
  const closingOnFailure = <Store extends { close: () => void }>(store: Store): Store =>
    opened.adopt(store, () => quietly(() => store.close()));

  // The key is written once a first start is over, and is left where a program that clears up deleted all databases.
  const leftovers = [
    ...existingStoreFiles(layout),
    ...[layout.daemonAuthKeyPath].filter((path) => existsSync(path)).map((path) => basename(path)),
    ...rollbackFolders(layout.root),
  ];
  const control = closingOnFailure(openControl(layout, schemas.control, quickCheck, leftovers));
  const established = isEstablished(control, leftovers);
  const ensured = ensureAuthority(control, initialGenerationId);
  const workspaceVersion = schemaTargetVersion(schemas.workspace);
  let authority = reconcileTransitions(layout, control, ensured.authority, workspaceVersion);
  if (established) {
    // An older control database may name a generation that was cleared away since.
    if (fileState(generationDbPath(layout, authority.active_generation_id)) === 'absent') {
      const later = laterGeneration(layout, control, authority, schemas.workspace);
      if (later !== null) authority = switchActiveGeneration(control, authority, later);
    }
    assertStoresPresent(layout, authority);
  }

  const damage = knownDamage(control, layout.gscDb);
  if (damage.length > 0) throw new StoreCorruptError('gsc', 'gsc.db', damage, 'integrity_check');

  const create = !established;
  const dfs = closingOnFailure(new DfsStore(layout.dfsDb, { create, quickCheck, schema: schemas.dfs }));
  const gsc = closingOnFailure(
    new GscStore(layout.gscDb, { create, quickCheck: quickCheckWarehouse, schema: schemas.gsc }),
  );
  authority = await prepareActiveGeneration(layout, control, authority, schemas.workspace, established);
  const workspace = closingOnFailure(openActiveWorkspace(layout, authority, schemas.workspace));
  if (!established) setConfig(control, STORAGE_BOOTSTRAP_CONFIG_KEY, 'complete');
  opened.move();
  return { ...ensured, control, dfs, gsc, workspace, authority };
}

/** Opens the generation that the authority names, and no other. */
export function openActiveWorkspace(
  layout: DataDirLayout,
  { workspace_id: workspaceId, active_generation_id: generationId }: WorkspaceAuthority,
  schema: SchemaDefinition,
): WorkspaceStore {
  return new WorkspaceStore(generationDbPath(layout, generationId), {
    create: false,
    workspaceId,
    generationId,
    schema,
    file: generationRelPath(generationId),
  });
}

/** Creates the database of the active generation where there is none. */
export function createActiveGeneration(
  layout: DataDirLayout,
  { workspace_id, active_generation_id }: WorkspaceAuthority,
  schema: SchemaDefinition,
): void {
  const file = generationDbPath(layout, active_generation_id);
  createPrivateFolder(dirname(file));
  initialiseWorkspaceDb(file, workspace_id, active_generation_id, schema);
}

function openControl(
  layout: DataDirLayout,
  schema: SchemaDefinition,
  quickCheck: boolean,
  foundFiles: string[],
): ControlStore {
  try {
    return new ControlStore(layout.controlDb, { create: foundFiles.length === 0, quickCheck, schema });
  } catch (error) {
    if (!(error instanceof StoreMissingError)) throw error;
    throw new StoreMissingError(error.stores, { foundFiles });
  }
}

/** Whether the workspace's first start is over; if not, the control database says from now on that it is under way. */
function isEstablished(control: ControlStore, foundFiles: string[]): boolean {
  const underWay = getConfig(control, STORAGE_BOOTSTRAP_CONFIG_KEY) === 'pending';
  if (underWay) return false;
  if (getAuthority(control)) return true;
  if (foundFiles.length > 0) {
    throw new StoreMissingError([{ store: 'control', file: 'control.db', state: 'empty' }], {
      foundFiles,
      note: 'control.db has no workspace record, but other workspace databases exist.',
    });
  }
  setConfig(control, STORAGE_BOOTSTRAP_CONFIG_KEY, 'pending');
  return false;
}

function assertStoresPresent(layout: DataDirLayout, authority: WorkspaceAuthority): void {
  const activeGenerationId = authority.active_generation_id;
  const missing = (
    [
      ['workspace', generationRelPath(activeGenerationId), generationDbPath(layout, activeGenerationId)],
      ['dfs', 'dfs.db', layout.dfsDb],
      ['gsc', 'gsc.db', layout.gscDb],
    ] as const
  ).flatMap(([store, file, path]): MissingStore[] => {
    const state = fileState(path);
    return state ? [{ store, file, state }] : [];
  });
  if (missing.length === 0) return;
  const otherGenerations = listGenerationIds(layout).filter((id) => id !== activeGenerationId);
  throw new StoreMissingError(missing, { activeGenerationId, otherGenerations });
}

/** Brings the active generation to this build's schema, on a copy that then takes its place. */
async function prepareActiveGeneration(
  layout: DataDirLayout,
  control: ControlStore,
  authority: WorkspaceAuthority,
  schema: SchemaDefinition,
  established: boolean,
): Promise<WorkspaceAuthority> {
  const { workspace_id: workspaceId, active_generation_id: activeGenerationId } = authority;
  const file = generationDbPath(layout, activeGenerationId);
  const shownAs = generationRelPath(activeGenerationId);
  if (fileState(file) === null) {
    const inspection = inspectGenerationFile(file, schema, shownAs);
    assertSchemaOpenable(inspection, schema, shownAs);
    if (!inspection.isEmpty) {
      if (inspection.pending) {
        const later = laterGeneration(layout, control, authority, schema);
        if (later === null) return runCopiedGenerationUpgrade(layout, control, authority, schema);
        const switched = switchActiveGeneration(control, authority, later);
        return prepareActiveGeneration(layout, control, switched, schema, established);
      }
      verifyGenerationFile(file, workspaceId, activeGenerationId, schemaTargetVersion(schema));
      return authority;
    }
    if (established) {
      const missing: MissingStore = { store: 'workspace', file: shownAs, state: 'empty' };
      throw new StoreMissingError([missing], { activeGenerationId });
    }
  }
  createActiveGeneration(layout, authority, schema);
  return authority;
}

/**
 * The generation to which an update has already moved the workspace, though the control database knows nothing of it: an
 * older one was put in its place.
 */
function laterGeneration(
  layout: DataDirLayout,
  control: ControlStore,
  { workspace_id: workspaceId, active_generation_id: active }: WorkspaceAuthority,
  schema: SchemaDefinition,
): string | null {
  const known = new Set(
    listTransitions(control, ALL_TRANSITIONS).flatMap((each) => [
      each.source_generation_id,
      each.target_generation_id,
    ]),
  );
  // After g9999 comes g10000.
  const byAge = (one: string, other: string) => one.length - other.length || one.localeCompare(other);
  // An update never writes to the old one. Where it is the newer file, somebody went back to it, and on from there.
  const lastUse = (id: string) =>
    statSync(generationDbPath(layout, id), { throwIfNoEntry: false })?.mtimeMs ?? 0;
  const later = listGenerationIds(layout).filter(
    (id) => byAge(id, active) > 0 && !known.has(id) && lastUse(id) >= lastUse(active),
  );
  const isSound = (id: string) => {
    try {
      return (
        verifyGenerationFile(generationDbPath(layout, id), workspaceId, id, schemaTargetVersion(schema)) > 0
      );
    } catch {
      return false;
    }
  };
  return later.sort(byAge).findLast(isSound) ?? null;
}
