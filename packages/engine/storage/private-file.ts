import { chmodSync, closeSync, existsSync, openSync } from 'node:fs';

/** Creates the file, empty and readable by the user alone, unless something is there already. */
export function createPrivateFile(file: string): void {
  if (process.platform === 'win32' || existsSync(file)) return;
  try {
    closeSync(openSync(file, 'wx', 0o600));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
  // The process's file-creation mask must have no say in it.
  chmodSync(file, 0o600);
}
