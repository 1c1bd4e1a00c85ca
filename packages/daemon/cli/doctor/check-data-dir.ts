import { accessSync, constants, readdirSync, statfsSync } from 'node:fs';
import { dataDirOverride } from '#engine/storage/data-dir.ts';
import { assertNoLostLink } from '#engine/storage/private-folder.ts';
import { type Diagnosis, found } from './diagnosis.ts';

/** An upgrade copies the workspace, and a write-ahead log grows before it shrinks. */
const LEAST_FREE_MB = 100;

export function checkDataDir(dataDir: string): Diagnosis {
  const { ignored, raw } = dataDirOverride();
  const override = ignored ? `DRUMEL_DATA_DIR is set to ${raw}, which an installed build ignores.` : null;
  if (!isThere(dataDir)) return found('note', `${dataDir} does not exist yet.`, override);
  accessSync(dataDir, constants.W_OK);
  const { bavail, bsize } = statfsSync(dataDir);
  const freeMb = Math.floor((bavail * bsize) / 1e6);
  if (freeMb < LEAST_FREE_MB) {
    return found(
      'problem',
      `${dataDir} has ${freeMb} MB left on its drive.`,
      'Free up disk space.',
      override,
    );
  }
  return found('ok', dataDir, override);
}

/** Throws for one that may not be read, or is no folder: nothing can be said of what is in it. */
export function isThere(dataDir: string): boolean {
  try {
    readdirSync(dataDir);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    assertNoLostLink(dataDir);
    return false;
  }
}
