import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { computerTimeZone } from '#shared/computer-time-zone.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { plainDateTime } from '#shared/plain-date.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import {
  previousDataDirs,
  RESTORED_FROM_CONFIG_KEY,
  RESTORED_MARKER_FILENAME,
} from '../daemon/inspect-stores.ts';
import { quotedPath } from '../install/quoted-path.ts';
import { revokeAllProfiles } from '../storage/control/agent-profiles.ts';
import { recordBackupVerification } from '../storage/control/backup-verifications.ts';
import { interruptCopiedJobs } from '../storage/control/jobs.ts';
import { setConfig } from '../storage/control/service-config.ts';
import { layoutFor } from '../storage/data-dir.ts';
import { evidenceBlobPath } from '../storage/evidence-blob-path.ts';
import { openToRead } from '../storage/generations/check-generation.ts';
import { WorkspaceManager } from '../storage/generations/workspace-manager.ts';
import { readUserVersion } from '../storage/inspect-schema.ts';
import { isInside, overlap, realPath } from '../storage/is-inside.ts';
import { freeName } from '../storage/name-new-file.ts';
import { orNothing } from '../storage/or-nothing.ts';
import { createPrivateFolder } from '../storage/private-folder.ts';
import { all, get } from '../storage/query.ts';
import { quietly } from '../storage/quietly.ts';
import type { StoreKey } from '../storage/refusals.ts';
import { saveWholeFile } from '../storage/save-whole-file.ts';
import { storeAgainSince } from '../storage/spend/intent-entries.ts';
import { BACKUP_STORES, type BackupManifest } from './backup-manifest.ts';
import { type TooNewStore, tooNewStores } from './backup-stores.ts';
import { checkExtracted, type ExtractedCheck, storeFiles } from './check-extracted.ts';
import { type FreeBytes, freeBytesAt, requireFreeSpace } from './free-space.ts';
import { type ArchiveRead, type ReadArchiveOptions, readArchive } from './read-archive.ts';
import {
  copySiteTombstones,
  findPurgedSitesPresent,
  type PurgedSite,
  readSiteTombstonesFromFile,
} from './site-tombstones.ts';

/** Lies in a folder for as long as a restore writes into it. */
export const RESTORE_INCOMPLETE_FILENAME = '.restore-incomplete.json';
/** Beyond the files themselves, for what opening them adds */
const SPARE_BYTES = 67_108_864;
const NOT_EMPTY = { reason: 'restore_target_not_empty' };

export type BackupToRestore = {
  archivePath: string;
  passphrase: string;
  targetDir: string;
} & Optional<{
  /** The data directory in use, which is only read */
  liveDataDir: string;
}>;

export type RestoreOptions = BackupToRestore &
  Optional<{ lockTimeoutMs: number; freeBytes: FreeBytes }> &
  Pick<ReadArchiveOptions, 'onProgress' | 'meter' | 'signal'>;

export interface CheckedBackup extends ExtractedCheck {
  valid: boolean;
  archivePath: string;
  manifest: BackupManifest;
  blobCountVerified: number;
  verifiedAt: string;
  formatVersion: 1 | 2;
  archiveBytes: number;
}

export interface RestoredBackup {
  restored: true;
  targetDataDir: string;
  workspaceId: string;
  verification: CheckedBackup;
  /** Stores that were brought up to this version's schema */
  migrated: { store: StoreKey; fromVersion: number; toVersion: number }[];
  revokedAgentTokens: number;
  interruptedJobs: number;
  activateCommand: string;
  purgedSites: PurgedSite[];
}

/** Restores a backup into a new, empty folder and checks all of it there. Cut short, it leaves the folder as it was. */
export async function restoreBackupToNewDirectory(options: RestoreOptions): Promise<RestoredBackup> {
  const archivePath = resolve(options.archivePath);
  const target = resolve(options.targetDir);
  const { passphrase, liveDataDir } = options;
  if (!existsSync(archivePath)) {
    throw new AppError('not_found', 'The backup file does not exist.', { reason: 'backup_missing' });
  }
  if (!passphrase) throw new AppError('invalid_input', 'A passphrase is needed to open the backup.');
  const isNew = assertRestoreTarget(target, liveDataDir);
  claimTarget(target, isNew, { startedAt: isoUtcNow(), archiveName: basename(archivePath) });
  try {
    const { read, verification } = await unpack(archivePath, target, options);
    const cleaned = await cleanRestored(target, archivePath, read, verification, options);
    const migrated = migratedStores(target, verification.schemaVersions);
    writeMarker(target, RESTORED_MARKER_FILENAME, {
      archiveName: basename(archivePath),
      archiveSha256: read.archiveSha256,
      manifestSha256: read.manifest.sha256,
      workspaceId: read.manifest.workspaceId,
      backupCreatedAt: read.manifest.createdAt,
      restoredAt: isoUtcNow(),
      formatVersion: read.formatVersion,
      migrated,
      revokedAgentTokens: cleaned.revokedAgentTokens,
    });
    rmSync(join(target, RESTORE_INCOMPLETE_FILENAME));
    return {
      restored: true,
      targetDataDir: target,
      workspaceId: read.manifest.workspaceId,
      verification,
      migrated,
      ...cleaned,
      activateCommand: `${CLI_NAME} restore activate ${quotedPath(target)}${ofWorkspace(liveDataDir)}`,
    };
  } catch (error) {
    emptyAgain(target, isNew);
    throw error;
  }
}

/** Two restores can find the same folder empty. The one that comes second leaves it to the other. */
function claimTarget(target: string, wasMade: boolean, content: object): void {
  try {
    writeMarker(target, RESTORE_INCOMPLETE_FILENAME, content, 'wx');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') throw targetNotEmpty();
    emptyAgain(target, wasMade);
    throw error;
  }
}

async function unpack(archivePath: string, target: string, options: RestoreOptions) {
  const { passphrase, onProgress, meter, signal, freeBytes = freeBytesAt } = options;
  const read = await readArchive(archivePath, passphrase, {
    mode: 'restore',
    root: target,
    onProgress,
    meter,
    signal,
    beforeWrite({ schemaVersions, files }) {
      refuseTooNew(tooNewStores(schemaVersions ?? {}));
      const bytes = SPARE_BYTES + sumOf(files, (file) => file.bytes);
      requireFreeSpace(target, bytes, 'restoring the backup', freeBytes);
    },
  });
  const checked = checkExtracted(target, read);
  const { errors, schemaVersions, warnings } = checked;
  if (errors.length > 0) {
    throw new AppError(
      'invalid_input',
      `The backup did not pass its check, so the restore was abandoned: ${errors.slice(0, 5).join('; ')}`,
      { reason: 'backup_check_failed', errors: errors.slice(0, 20) },
      'Use another backup.',
    );
  }
  refuseTooNew(tooNewStores(schemaVersions ?? {}));
  const createdAt = plainDateTime(read.manifest.createdAt, { timeZone: computerTimeZone() }) ?? 'it was made';
  warnings.push(
    `Paid checks made after ${createdAt} are not in this backup's records, so the spending limits do not count them.`,
    `Reports published after ${createdAt} are not in this backup's records either. Where they went to a Cloudflare Pages project, their links end as soon as another report is published there or taken down.`,
    'On another computer, nightly backups need their passphrase to be entered again, in Settings › Backups and data.',
  );
  const verification = checkedBackup(archivePath, read, checked);
  return { read, verification };
}

export function checkedBackup(
  archivePath: string,
  { manifest, blobCountVerified, formatVersion }: ArchiveRead,
  checked: ExtractedCheck,
): CheckedBackup {
  return {
    valid: checked.errors.length === 0,
    archivePath,
    manifest,
    blobCountVerified,
    verifiedAt: isoUtcNow(),
    formatVersion,
    archiveBytes: statSync(archivePath).size,
    ...checked,
  };
}

/** Opens the copy as any workspace, which brings it up to date, and takes out what must not live on in it. */
async function cleanRestored(
  target: string,
  archivePath: string,
  { manifest, archiveSha256, formatVersion, blobCountVerified }: ArchiveRead,
  { archiveBytes, warnings }: CheckedBackup,
  { liveDataDir, lockTimeoutMs = 10_000 }: RestoreOptions,
) {
  const workspace = await WorkspaceManager.open({ dataDir: target, lockTimeoutMs });
  try {
    const { control } = workspace;
    const restoredAt = isoUtcNow();
    const purgedSites = takeOverTombstones(workspace, liveDataDir, warnings);
    const revokedAgentTokens = revokeAllProfiles(control, restoredAt);
    const interruptedJobs = interruptCopiedJobs(control, restoredAt);
    // A result may have come between the looks at two stores, which for earlier versions were minutes apart.
    storeAgainSince(workspace.dfs, manifest.createdAt);
    const archiveName = basename(archivePath);
    const origin = {
      archiveName,
      archiveSha256,
      backupCreatedAt: manifest.createdAt,
      restoredAt,
      revokedAgentTokens,
    };
    setConfig(control, RESTORED_FROM_CONFIG_KEY, JSON.stringify(origin));
    recordBackupVerification(control, {
      workspaceId: manifest.workspaceId,
      kind: 'restore',
      archiveName,
      archiveSha256,
      manifestSha256: manifest.sha256,
      status: 'ok',
      detail: {
        archivePath,
        bytes: archiveBytes,
        formatVersion,
        blobCountRestored: blobCountVerified,
        revokedAgentTokens,
        interruptedJobs,
      },
    });
    writeReportsBack(workspace);
    return { purgedSites, revokedAgentTokens, interruptedJobs };
  } finally {
    workspace.close();
  }
}

/** Reports are opened and published from their own folder, and are in a backup only as evidence. */
function writeReportsBack({ layout, workspace }: WorkspaceManager): void {
  const { reportsDir } = layout;
  const exported = all<{ path: string; sha256: string }>(
    workspace.db,
    `SELECT file_path AS path, blob_sha256 AS sha256 FROM report_exports
     WHERE file_path IS NOT NULL AND blob_sha256 IS NOT NULL ORDER BY created_at, rowid`,
  );
  // Of several that had one name after the other, the newest was there last.
  const pages = new Map(exported.map(({ path, sha256 }) => [resolve(reportsDir, path), sha256]));
  for (const [path, sha256] of pages) {
    // What the owner chose another folder for is not this one's to write.
    if (!isInside(path, reportsDir)) continue;
    // One page that can't be written must not cost the whole workspace.
    quietly(() => saveWholeFile(path, readFileSync(evidenceBlobPath(layout, sha256))));
  }
}

function takeOverTombstones(
  { control, workspace }: WorkspaceManager,
  liveDataDir: string | undefined,
  warnings: string[],
): PurgedSite[] {
  if (liveDataDir === undefined) return [];
  const tombstones = readSiteTombstonesFromFile(layoutFor(liveDataDir).controlDb);
  if (tombstones === null) {
    warnings.push('Which sites were removed since this backup was made could not be read.');
    return [];
  }
  const purgedSites = findPurgedSitesPresent(workspace, tombstones);
  copySiteTombstones(control, tombstones);
  for (const { name, purgedAt } of purgedSites) {
    const day = plainDateTime(purgedAt, { timeZone: computerTimeZone() });
    warnings.push(`${name} was removed on ${day}, and this backup holds it again.`);
  }
  return purgedSites;
}

/** Answers whether the folder was made here. */
export function assertRestoreTarget(targetDir: string, liveDataDir?: string): boolean {
  if (liveDataDir !== undefined && overlap(targetDir, resolve(liveDataDir))) {
    throw new AppError(
      'conflict',
      'A backup is never restored over or inside the data directory in use. Choose a new, empty folder.',
      { reason: 'restore_target_is_live' },
      `Restore into a new folder, then run \`${CLI_NAME} restore activate <folder>\` with ${PRODUCT_NAME} stopped.`,
    );
  }
  const found = statSync(targetDir, { throwIfNoEntry: false });
  if (found && !found.isDirectory()) {
    throw new AppError('conflict', 'The restore target exists and is not a folder.', NOT_EMPTY);
  }
  if (found && readdirSync(targetDir).length > 0) throw targetNotEmpty();
  if (!found) createPrivateFolder(targetDir);
  return !found;
}

function targetNotEmpty(): AppError {
  return new AppError(
    'conflict',
    'The restore target folder is not empty, so nothing was written. A restore only goes into a new, empty folder.',
    NOT_EMPTY,
    'Choose a folder that does not exist yet, or an empty one.',
  );
}

/** A free name beside the data directory. */
export function defaultRestoreTarget(liveDataDir: string, now = new Date()): string {
  return freeName(`${resolve(liveDataDir)}-restored-${localStamp(now)}`);
}

/** Folders beside the data directory into which a backup was restored, whole or in part, and that took no place since. */
export function restoredCopies(dataDir: string): string[] {
  const parent = dirname(dataDir);
  const markers = [RESTORED_MARKER_FILENAME, RESTORE_INCOMPLETE_FILENAME];
  const known = new Set([dataDir, ...previousDataDirs(dataDir)].map(realPath));
  return orNothing(() => readdirSync(parent))
    .map((name) => join(parent, name))
    .filter(
      (folder) => !known.has(realPath(folder)) && markers.some((marker) => existsSync(join(folder, marker))),
    );
}

/** "2026-12-08-140530", on this computer's clock */
export function localStamp(now: Date): string {
  const two = (part: number) => String(part).padStart(2, '0');
  const day = `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`;
  return `${day}-${two(now.getHours())}${two(now.getMinutes())}${two(now.getSeconds())}`;
}

/** The generation that a data directory is on, without claiming it. */
export function currentGeneration(dataDir: string): string {
  using db = openToRead(layoutFor(dataDir).controlDb, 'control');
  const authority = get<{ id: string }>(
    db,
    'SELECT active_generation_id AS id FROM workspace_authority WHERE id = 1',
  );
  if (authority) return authority.id;
  throw new AppError('storage_unavailable', 'The restored control.db has no workspace record.');
}

function migratedStores(target: string, before: Record<StoreKey, number> | null): RestoredBackup['migrated'] {
  if (!before) return [];
  const files = storeFiles(target, currentGeneration(target));
  return BACKUP_STORES.map((store) => {
    using db = openToRead(files[store], store);
    return { store, fromVersion: before[store], toVersion: readUserVersion(db) };
  }).filter(({ fromVersion, toVersion }) => fromVersion !== toVersion);
}

function refuseTooNew(stores: TooNewStore[]): void {
  if (stores.length > 0) throw schemaTooNewForRestore(stores);
}

export function schemaTooNewForRestore(stores: TooNewStore[]): AppError {
  const each = stores.map(
    ({ store, version, supported }) => `${store}.db schema ${version}; this version reads up to ${supported}`,
  );
  return new AppError(
    'maintenance',
    `This backup was made by a newer version of ${PRODUCT_NAME} (${each.join('; ')}). Nothing was restored.`,
    { reason: 'schema_too_new', stores },
    `Update ${PRODUCT_NAME}, then restore the backup again.`,
  );
}

function writeMarker(folder: string, name: string, content: object, flag = 'w'): void {
  writeFileSync(join(folder, name), JSON.stringify(content, null, 2), { mode: 0o600, flush: true, flag });
}

/** The failure that led here is the one to tell, whatever comes of this. */
function emptyAgain(target: string, wasMade: boolean): void {
  try {
    const paths = wasMade ? [target] : readdirSync(target).map((name) => join(target, name));
    for (const path of paths) rmSync(path, { recursive: true, force: true });
  } catch {}
}

/** Without it, a command is about the data directory that its terminal names, which may be another one. */
export function ofWorkspace(dataDir: string | undefined): string {
  return dataDir === undefined ? '' : ` --data-dir ${quotedPath(resolve(dataDir))}`;
}
