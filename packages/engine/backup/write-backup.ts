import { randomBytes } from 'node:crypto';
import { rmSync, statSync } from 'node:fs';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { sumOf } from '#shared/sum.ts';
import { layoutFor } from '../storage/data-dir.ts';
import { nameNewFile } from '../storage/name-new-file.ts';
import { BACKUP_STORES } from './backup-manifest.ts';
import { type BackupCheck, checkBackup } from './check-backup.ts';
import { storeFiles } from './check-extracted.ts';
import { copyStores, createCopiesFolder, evidenceFiles } from './copy-stores.ts';
import { type FreeBytes, freeBytesAt, requireFreeSpace } from './free-space.ts';
import type { Watching } from './read-archive.ts';
import { sourceIn, writeArchive } from './write-archive.ts';

export interface BackupToWrite {
  dataDir: string;
  workspaceId: string;
  activeGenerationId: string;
  archivePath: string;
  passphrase: string;
  appVersion: string;
  createdAt: string;
}

/** Copies of the stores stand in the data directory twice: to write from, and to read back into. */
const COPIES = 2;

/** How many bytes a backup takes up in the data directory while it is made. */
export function roomForCopies(dataDir: string, activeGenerationId: string): number {
  const files = storeFiles(dataDir, activeGenerationId);
  return COPIES * sumOf(BACKUP_STORES, (store) => statSync(files[store]).size);
}

/**
 * Backs up the whole workspace into one new encrypted file. It gets its name only once it was read back and found
 * whole, and never in place of another file.
 */
export async function writeBackup(
  options: BackupToWrite & Optional<Watching & { freeBytes: FreeBytes }>,
): Promise<BackupCheck> {
  const { dataDir, activeGenerationId, archivePath, passphrase, onProgress, signal } = options;
  const { workspaceId, appVersion, createdAt, freeBytes = freeBytesAt } = options;
  const layout = layoutFor(dataDir);
  const partial = `${archivePath}.${randomBytes(4).toString('hex')}.partial`;
  const copies = createCopiesFolder(layout, partial);
  try {
    requireFreeSpace(copies, roomForCopies(layout.root, activeGenerationId), 'the backup', freeBytes);
    const stores = await copyStores(layout, activeGenerationId, copies, signal);
    const evidence = await evidenceFiles(layout, stores.referencedBlobs, signal);
    const inCopies = sourceIn(copies);
    const inDataDir = sourceIn(layout.root);
    await writeArchive({
      path: partial,
      passphrase,
      contents: {
        createdAt,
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
    for (const { relativePath } of stores.files) rmSync(inCopies(relativePath));
    const { checked, archiveSha256 } = await checkBackup({
      archivePath: partial,
      passphrase,
      dataDir: layout.root,
      onProgress,
      signal,
    });
    if (!checked.valid) {
      throw new AppError(
        'internal',
        `The backup did not pass its check after it was written, so it was not kept: ${checked.errors.slice(0, 5).join('; ')}`,
        { reason: 'backup_check_failed' },
      );
    }
    signal?.throwIfAborted();
    nameNewFile(partial, archivePath);
    return { checked: { ...checked, archivePath }, archiveSha256 };
  } finally {
    rmSync(partial, { force: true });
    rmSync(copies, { recursive: true, force: true });
  }
}
