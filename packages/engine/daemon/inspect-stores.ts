import { existsSync, readdirSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { getConfig } from '../storage/control/service-config.ts';
import { generationDbPath, layoutFor } from '../storage/data-dir.ts';
import { DatabaseLinks } from '../storage/database-links.ts';
import { integrityProblems, openToRead } from '../storage/generations/check-generation.ts';
import { generationRelPath, listGenerationIds } from '../storage/generations/generation-files.ts';
import { knownDamage } from '../storage/generations/known-damage.ts';
import { STORAGE_BOOTSTRAP_CONFIG_KEY } from '../storage/generations/open-stores.ts';
import { STORAGE_REINITIALISED_CONFIG_PREFIX } from '../storage/generations/reinitialise-missing-store.ts';
import { DEFAULT_WORKSPACE_SCHEMAS } from '../storage/generations/workspace-schemas.ts';
import { inspectSchema, readUserVersion } from '../storage/inspect-schema.ts';
import { quickCheckProblems } from '../storage/managed-store.ts';
import { orNothing } from '../storage/or-nothing.ts';
import { all, get } from '../storage/query.ts';
import { hasOutsideCause, type StoreKey } from '../storage/refusals.ts';
import { safeJsonObject } from '../storage/safe-json-object.ts';
import { schemaTargetVersion } from '../storage/schema-definition.ts';

/** One store as it lies on the disk. */
export interface StoreHealth {
  store: StoreKey;
  /** Relative to the data directory. */
  file: string;
  present: boolean;
  bytes: number | null;
  modifiedAt: string | null;
  schemaVersion: number | null;
  /** The newest schema that this build reads. */
  supportedVersion: number;
  integrity: 'ok' | 'failed' | 'unreadable' | 'absent';
  problems: string[];
  /** Something else is in the way, such as a lock or missing rights, and says nothing about the file itself. */
  isOutOfReach?: boolean;
}

export interface StoreInspection {
  dataDir: string;
  /** The workspace's first start is over. One that was interrupted is gone on with, and makes what is missing. */
  established: boolean;
  activeGenerationId: string | null;
  /** Databases were deleted under a service, and are there again once one has started. */
  isPutBack: boolean;
  stores: StoreHealth[];
  /** Stores that were started again empty. */
  resets: { store: string; at: string | null; file: string | null }[];
  /** Data directories that a restored backup took the place of, latest first. */
  previousDataDirs: string[];
  restoredFrom: RestoreOrigin | null;
}

export interface RestoreOrigin {
  archiveName: string | null;
  backupCreatedAt: string | null;
  restoredAt: string | null;
}

/** Follows a data directory's name when a restored backup takes its place. */
export const BEFORE_RESTORE_SUFFIX = '.before-restore-';
/** Lies in a folder into which a backup was restored. */
export const RESTORED_MARKER_FILENAME = '.restored-from-backup.json';
export const RESTORED_FROM_CONFIG_KEY = 'backup.restored_from';

const MOST_PROBLEMS = 5;

/** Looks at the four stores without changing or claiming anything, so also while a service has them open. */
export function inspectStores(dataDir: string, { full = false } = {}): StoreInspection {
  const layout = layoutFor(dataDir);
  const inspection: StoreInspection = {
    dataDir: layout.root,
    // Without its database, only the service's key tells of that.
    established: !safeStat(layout.controlDb)?.bytes && existsSync(layout.daemonAuthKeyPath),
    activeGenerationId: null,
    isPutBack: new DatabaseLinks(layout.root).areNeeded(),
    stores: [],
    resets: [],
    previousDataDirs: previousDataDirs(layout.root),
    restoredFrom: null,
  };
  let gscDamage: string[] = [];
  const control = inspectStore('control', layout.controlDb, 'control.db', full, (db) => {
    if (inspectSchema(db, DEFAULT_WORKSPACE_SCHEMAS.control).isEmpty) return [];
    readControl(db, inspection);
    gscDamage = knownDamage({ db }, layout.gscDb).slice(0, MOST_PROBLEMS);
    return [];
  });
  // As when they are opened: a start would refuse what a quick check calls sound.
  const dfs = inspectStore('dfs', layout.dfsDb, 'dfs.db', true);
  const gsc = inspectStore('gsc', layout.gscDb, 'gsc.db', full, () => gscDamage);
  const generationId = inspection.activeGenerationId ?? latestGeneration(layout.root);
  const workspace =
    generationId === null
      ? absentStore('workspace', generationRelPath('<active>'))
      : inspectStore(
          'workspace',
          generationDbPath(layout, generationId),
          generationRelPath(generationId),
          true,
          (db) =>
            all(db, 'PRAGMA foreign_key_check').length > 0 ? ['rows refer to others that are missing'] : [],
        );
  if (existsSync(join(layout.root, RESTORED_MARKER_FILENAME))) {
    inspection.restoredFrom ??= { archiveName: null, backupCreatedAt: null, restoredAt: null };
  }
  return { ...inspection, stores: [control, dfs, gsc, workspace] };
}

function inspectStore(
  store: StoreKey,
  path: string,
  file: string,
  full: boolean,
  /** Reads what the store tells, and answers what else is wrong with it. */
  read: (db: DatabaseSync) => string[] = () => [],
): StoreHealth {
  const stats = safeStat(path);
  if (!stats) return { ...absentStore(store, file), isOutOfReach: !isGone(path) };
  const found = { ...absentStore(store, file), ...stats, present: true, integrity: 'unreadable' } as const;
  if (stats.bytes === 0) return { ...found, problems: ['the file is empty'] };
  try {
    using db = openToRead(path, store);
    const schemaVersion = readUserVersion(db);
    const problems = checkDb(db, full);
    if (schemaVersion > found.supportedVersion) {
      problems.push(
        `schema version ${schemaVersion} is newer than this build reads (${found.supportedVersion})`,
      );
    }
    problems.push(...read(db));
    return { ...found, schemaVersion, problems, integrity: problems.length === 0 ? 'ok' : 'failed' };
  } catch (error) {
    return { ...found, problems: [(error as Error).message], isOutOfReach: hasOutsideCause(error) };
  }
}

/** A file that can't be asked about may be there all the same. */
function isGone(path: string): boolean {
  try {
    return statSync(path, { throwIfNoEntry: false }) === undefined;
  } catch {
    return false;
  }
}

export function safeStat(file: string): { bytes: number; modifiedAt: string } | null {
  try {
    const { size, mtime } = statSync(file);
    return { bytes: size, modifiedAt: mtime.toISOString() };
  } catch {
    return null;
  }
}

/** What a check of an open database finds wrong; nothing for a sound one. */
export function checkDb(db: DatabaseSync, full: boolean): string[] {
  return (full ? integrityProblems(db) : quickCheckProblems(db)).slice(0, MOST_PROBLEMS);
}

function absentStore(store: StoreKey, file: string): StoreHealth {
  return {
    store,
    file,
    present: false,
    bytes: null,
    modifiedAt: null,
    schemaVersion: null,
    supportedVersion: schemaTargetVersion(DEFAULT_WORKSPACE_SCHEMAS[store]),
    integrity: 'absent',
    problems: [],
  };
}

/** What has been read before a failure stands. */
function readControl(db: DatabaseSync, inspection: StoreInspection): void {
  const authority = get<{ generationId: string }>(
    db,
    'SELECT active_generation_id AS generationId FROM workspace_authority WHERE id = 1',
  );
  const bootstrap = getConfig({ db }, STORAGE_BOOTSTRAP_CONFIG_KEY);
  inspection.established = authority !== null && bootstrap !== 'pending';
  inspection.activeGenerationId = authority?.generationId ?? null;
  const settings = all<{ key: string; value: string }>(
    db,
    'SELECT key, value FROM service_config WHERE key = :restored OR key GLOB :reinitialised ORDER BY key',
    { restored: RESTORED_FROM_CONFIG_KEY, reinitialised: `${STORAGE_REINITIALISED_CONFIG_PREFIX}*` },
  );
  for (const { key, value } of settings) {
    const fields = safeJsonObject(value);
    const text = (name: string) => (typeof fields[name] === 'string' ? fields[name] : null);
    if (key === RESTORED_FROM_CONFIG_KEY) {
      inspection.restoredFrom = {
        archiveName: text('archiveName'),
        backupCreatedAt: text('backupCreatedAt'),
        restoredAt: text('restoredAt'),
      };
    } else {
      const store = key.slice(STORAGE_REINITIALISED_CONFIG_PREFIX.length);
      inspection.resets.push({ store, at: text('at'), file: text('file') });
    }
  }
}

/** For a control database that does not tell. */
function latestGeneration(dataDir: string): string | null {
  return orNothing(() => listGenerationIds(layoutFor(dataDir))).at(-1) ?? null;
}

/** What a restored backup took the place of. */
export function previousDataDirs(dataDir: string): string[] {
  const parent = dirname(dataDir);
  return orNothing(() => readdirSync(parent))
    .filter((name) => name.startsWith(basename(dataDir) + BEFORE_RESTORE_SUFFIX))
    .sort()
    .reverse()
    .map((name) => join(parent, name));
}
