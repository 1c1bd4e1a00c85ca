import { randomBytes } from 'node:crypto';
import { mkdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { recordBackupVerification } from '../storage/control/backup-verifications.ts';
import type { WorkspaceManager } from '../storage/generations/workspace-manager.ts';
import { checkExtracted } from './check-extracted.ts';
import { BACKUP_COPIES_DIRNAME, copyStores, evidenceFiles } from './copy-stores.ts';
import { type FreeBytes, freeBytesAt, requireFreeSpace } from './free-space.ts';
import { type BackupProgress, readArchive } from './read-archive.ts';
import { type CheckedBackup, checkedBackup } from './restore-backup.ts';
import { sourceIn, writeArchive } from './write-archive.ts';

export type ExportOptions = {
  archivePath: string;
  passphrase: string;
  appVersion: string;
} & Optional<{
  onProgress(progress: BackupProgress): void;
  signal: AbortSignal;
  freeBytes: FreeBytes;
}>;

/** A backup needs room for itself, and for copies of the stores, twice: to write from, and to read back into. */
const COPIES = 2;

/**
 * Backs up the whole workspace into one encrypted file. It gets its name only once it was read back and found whole, so
 * a failure leaves an earlier file of that name as it was.
 */
export async function exportWorkspace(
  workspace: WorkspaceManager,
  options: ExportOptions,
): Promise<CheckedBackup> {
  const { archivePath, passphrase, appVersion, onProgress, signal, freeBytes = freeBytesAt } = options;
  const { layout, control, authority } = workspace;
  const { workspace_id: workspaceId, active_generation_id: activeGenerationId } = authority;
  const unique = randomBytes(4).toString('hex');
  const scratch = join(layout.root, BACKUP_COPIES_DIRNAME, unique);
  const partial = `${archivePath}.${unique}.partial`;
  mkdirSync(scratch, { recursive: true, mode: 0o700 });
  try {
    const copies = join(scratch, 'stores');
    requireFreeSpace(scratch, COPIES * storeBytes(workspace), 'the backup', freeBytes);
    const stores = await copyStores(layout, activeGenerationId, copies, signal);
    const evidence = await evidenceFiles(layout, stores.referencedBlobs, signal);
    const inCopies = sourceIn(copies);
    const inDataDir = sourceIn(layout.root);
    const { manifest, archiveSha256 } = await writeArchive({
      path: partial,
      passphrase,
      contents: {
        createdAt: isoUtcNow(),
        appVersion,
        workspaceId,
        activeGenerationId,
        schemaVersions: stores.schemaVersions,
        files: [...stores.files, ...evidence.files],
        missingBlobs: evidence.missing,
      },
      sourceOf: (path) => (path.startsWith('evidence_blobs/') ? inDataDir(path) : inCopies(path)),
      onProgress,
      signal,
    });
    rmSync(copies, { recursive: true });
    const checked = await checkArchive(partial, passphrase, { scratch, onProgress, signal });
    if (!checked.valid) {
      throw new AppError(
        'internal',
        `The backup did not pass its check after it was written, so it was not kept: ${checked.errors.slice(0, 5).join('; ')}`,
        { reason: 'backup_check_failed' },
      );
    }
    renameSync(partial, archivePath);
    recordBackupVerification(control, {
      workspaceId,
      kind: 'export',
      archiveName: basename(archivePath),
      archiveSha256,
      manifestSha256: manifest.sha256,
      status: 'ok',
      detail: { archivePath, bytes: checked.archiveBytes, formatVersion: 2, blobCount: manifest.blobCount },
    });
    return { ...checked, archivePath };
  } finally {
    rmSync(partial, { force: true });
    rmSync(scratch, { recursive: true, force: true });
  }
}

export interface CheckOptions extends Pick<ExportOptions, 'onProgress' | 'signal'> {
  /** A folder for the unpacked stores, which are unencrypted. Whoever gives it deletes it. */
  scratch: string;
}

/** Reads a whole backup and opens what it holds, without touching the workspace in use. */
export async function checkArchive(
  archivePath: string,
  passphrase: string,
  { scratch, onProgress, signal }: CheckOptions,
): Promise<CheckedBackup> {
  const root = join(scratch, 'check');
  mkdirSync(root, { recursive: true, mode: 0o700 });
  try {
    const read = await readArchive(archivePath, passphrase, { mode: 'verify', root, onProgress, signal });
    return checkedBackup(archivePath, read, checkExtracted(root, read));
  } finally {
    rmSync(root, { recursive: true, force: true });
  }
}

function storeBytes({ control, dfs, gsc, workspace }: WorkspaceManager): number {
  return [control, dfs, gsc, workspace]
    .map(({ db }) => statSync(db.location()!).size)
    .reduce((total, bytes) => total + bytes, 0);
}
