import { existsSync, lstatSync, mkdirSync, readlinkSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';

/**
 * Creates the folder and what is missing above it, open to the user alone. Node.js has an option for that, which tries
 * for ever where the system itself makes the folders, as in /proc.
 */
export function createPrivateFolder(folder: string): void {
  const parent = dirname(folder);
  // A drive that isn't there has nothing above it.
  if (parent !== folder && !existsSync(parent)) createPrivateFolder(parent);
  try {
    mkdirSync(folder, { mode: 0o700 });
  } catch (error) {
    const inItsPlace = statSync(folder, { throwIfNoEntry: false });
    if (inItsPlace?.isDirectory()) return;
    if (!inItsPlace) {
      assertNoLostLink(folder);
      throw error;
    }
    // The system only says that something exists, which reads as advice to delete it.
    throw new AppError('invalid_input', `${folder} is not a folder.`, {}, 'Choose another place.');
  }
}

/** Refuses a link whose drive isn't connected: what it leads to is not there, but may be full of data. */
export function assertNoLostLink(folder: string): void {
  if (existsSync(folder) || !lstatSync(folder, { throwIfNoEntry: false })?.isSymbolicLink()) return;
  throw new AppError(
    'storage_unavailable',
    `${folder} is a link to ${readlinkSync(folder)}, which isn't there.`,
    {},
    'If it is on another drive, connect that, then try again.',
  );
}
