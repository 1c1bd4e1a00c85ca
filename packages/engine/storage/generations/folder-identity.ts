import { statSync } from 'node:fs';
import type { DataDirLayout } from '../data-dir.ts';

/**
 * Tells a data directory from another one that lies at the same path. The stores' files don't count: upgrades and
 * restored backups exchange them. The lock file stays for good, and while it is open no other file gets its number.
 */
export function folderIdentity({ root, lockDb }: DataDirLayout): string {
  return [root, lockDb]
    .map((path) => statSync(path, { throwIfNoEntry: false }))
    .map((found) => (found ? `${found.dev}:${found.ino}` : 'absent'))
    .join(' ');
}
