import { existsSync, mkdirSync, statSync } from 'node:fs';
import { dirname } from 'node:path';

/**
 * Creates the folder and what is missing above it, open to the user alone. Node.js has an option for that, which tries
 * for ever where the system itself makes the folders, as in /proc.
 */
export function createPrivateFolder(folder: string): void {
  if (!existsSync(dirname(folder))) createPrivateFolder(dirname(folder));
  try {
    mkdirSync(folder, { mode: 0o700 });
  } catch (error) {
    if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) throw error;
  }
}
