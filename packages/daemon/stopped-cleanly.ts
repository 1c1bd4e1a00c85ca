import { statSync } from 'node:fs';
import type { DataDirLayout } from '#engine/storage/data-dir.ts';

/** Whether the last service closed its databases. SQLite removes a write-ahead log with its last connection. */
export function stoppedCleanly({ controlDb, dfsDb, gscDb }: DataDirLayout): boolean {
  return [controlDb, dfsDb, gscDb].every((file) => !statSync(`${file}-wal`, { throwIfNoEntry: false })?.size);
}
