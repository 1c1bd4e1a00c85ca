import { statSync } from 'node:fs';

/** While a file is open, no other gets its number. Looked at only: to open a database and close it drops its locks. */
export function fileIdentity(path: string): string {
  const found = statSync(path, { throwIfNoEntry: false });
  return found ? `${found.dev}:${found.ino}` : 'absent';
}
