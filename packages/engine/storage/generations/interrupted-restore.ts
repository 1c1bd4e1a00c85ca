import { existsSync, readdirSync, rmdirSync, rmSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { atomicRenameWithRetry } from '../atomic-rename.ts';
import { readTextIfPresent } from '../read-text.ts';
import { safeJsonObject } from '../safe-json-object.ts';

/** Tells how far a restore into this data directory has come; written by the restore itself. */
export const RESTORE_MARKER_FILENAME = '.restore-in-progress.json';
export const RESTORE_STAGING_DIRNAME = '.restore-staging';
/** Begins the names of folders that hold the live entries while others take their place. */
const ROLLBACK_PREFIX = '.restore-rollback-';

export interface RestoreCleanUp {
  recovered: boolean;
  action: 'none' | 'cleaned_staging' | 'rolled_back';
  cleanedPaths: string[];
  restoredFiles: string[];
}

/** Brings a data directory back to where it was before a restore that stopped half-way. */
export async function reconcileInterruptedRestore(dataDir: string): Promise<RestoreCleanUp> {
  const root = resolve(dataDir);
  const cleanedPaths: string[] = [];
  const remove = (name: string) => {
    if (!existsSync(join(root, name))) return;
    rmSync(join(root, name), { recursive: true });
    cleanedPaths.push(name);
  };

  const marker = readMarker(root);
  if (marker === null) {
    remove(RESTORE_STAGING_DIRNAME);
    const recovered = cleanedPaths.length > 0;
    return { recovered, action: recovered ? 'cleaned_staging' : 'none', cleanedPaths, restoredFiles: [] };
  }

  const movedAside = rollbackFolderOf(root, marker);
  const restoredFiles = movedAside === null ? [] : await moveBack(root, movedAside);
  if (movedAside !== null) cleanedPaths.push(movedAside);
  // Other rollback folders are another restore's, and may hold the only copy of what it moved aside.
  remove(RESTORE_STAGING_DIRNAME);
  remove(RESTORE_MARKER_FILENAME);
  const action = restoredFiles.length > 0 ? 'rolled_back' : 'cleaned_staging';
  return { recovered: true, action, cleanedPaths, restoredFiles };
}

/** The folders into which restores moved live data, by name. */
export function rollbackFolders(root: string): string[] {
  return readdirSync(root, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && entry.name.startsWith(ROLLBACK_PREFIX))
    .map((entry) => entry.name);
}

/** What to tell the owner about data that an interrupted restore moved aside and that is not back; null if none is. */
export function movedAsideNote(root: string): string | null {
  const folders = rollbackFolders(root);
  return folders.length === 0
    ? null
    : `Keep ${folders.join(' and ')} in the data folder: an interrupted restore moved data there, and it may be the only copy.`;
}

/** What the marker says, null without one; a damaged marker says nothing. */
function readMarker(root: string): Record<string, unknown> | null {
  try {
    const text = readTextIfPresent(join(root, RESTORE_MARKER_FILENAME));
    return text === null ? null : safeJsonObject(text);
  } catch {
    return {};
  }
}

/** The folder to move back from. Whatever path the marker gives, only a rollback folder of this directory counts. */
function rollbackFolderOf(root: string, { phase, rollbackDir }: Record<string, unknown>): string | null {
  if (phase !== 'swapping' || typeof rollbackDir !== 'string') return null;
  const name = basename(rollbackDir);
  return rollbackFolders(root).includes(name) ? name : null;
}

async function moveBack(root: string, rollbackFolder: string): Promise<string[]> {
  const folder = join(root, rollbackFolder);
  const entries = readdirSync(folder, { withFileTypes: true });
  // All of these go first: a write-ahead log of the half-swapped data must never meet a database that comes back.
  for (const entry of entries) {
    if (entry.isDirectory() || !entry.name.endsWith('.db')) continue;
    for (const suffix of ['-wal', '-shm']) rmSync(join(root, entry.name + suffix), { force: true });
  }
  for (const { name } of entries) {
    rmSync(join(root, name), { recursive: true, force: true });
    await atomicRenameWithRetry(join(folder, name), join(root, name));
  }
  rmdirSync(folder);
  return entries.map(({ name }) => name);
}
