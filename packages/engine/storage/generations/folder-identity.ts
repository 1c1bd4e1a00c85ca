import { statSync } from 'node:fs';
import type { DataDirLayout } from '../data-dir.ts';

/** Tells a data directory from another one that lies at the same path: the lock file stays in it for good. */
export function folderIdentity({ root, lockDb }: DataDirLayout): string {
  return [root, lockDb].map(fileIdentity).join(' ');
}

/** While a file is open, no other gets its number. Looked at only: to open a database and close it drops its locks. */
export function fileIdentity(path: string): string {
  const found = statSync(path, { throwIfNoEntry: false });
  return found ? `${found.dev}:${found.ino}` : 'absent';
}
