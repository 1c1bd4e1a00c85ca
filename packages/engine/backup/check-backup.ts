import { randomBytes } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Optional } from '#shared/optional.ts';
import { checkExtracted } from './check-extracted.ts';
import { BACKUP_COPIES_DIRNAME } from './copy-stores.ts';
import { readArchive, type Watching } from './read-archive.ts';
import { type CheckedBackup, checkedBackup } from './restore-backup.ts';

export interface BackupToCheck {
  archivePath: string;
  passphrase: string;
  /** Where the stores are unpacked meanwhile, unencrypted */
  dataDir: string;
}

export interface BackupCheck {
  checked: CheckedBackup;
  archiveSha256: string;
}

/** Reads a whole backup and opens what it holds, without touching the workspace in use. */
export async function checkBackup({
  archivePath,
  passphrase,
  dataDir,
  onProgress,
  signal,
}: BackupToCheck & Optional<Watching>): Promise<BackupCheck> {
  const root = join(dataDir, BACKUP_COPIES_DIRNAME, `check-${randomBytes(4).toString('hex')}`);
  mkdirSync(root, { recursive: true, mode: 0o700 });
  try {
    const read = await readArchive(archivePath, passphrase, { mode: 'verify', root, onProgress, signal });
    return {
      checked: checkedBackup(archivePath, read, checkExtracted(root, read)),
      archiveSha256: read.archiveSha256,
    };
  } finally {
    rmSync(root, { recursive: true, force: true });
  }
}
