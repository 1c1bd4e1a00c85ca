import { statSync } from 'node:fs';

const PAGE_BYTES = 4096;

/**
 * Whether a database was closed by its last user and has lost none of its end since. SQLite removes a write-ahead log
 * with its last connection, and misses whole pages itself, but not a part of one.
 */
export function closedWhole(database: string): boolean {
  const bytes = (file: string) => statSync(file, { throwIfNoEntry: false })?.size ?? 0;
  return bytes(`${database}-wal`) === 0 && bytes(database) % PAGE_BYTES === 0;
}
