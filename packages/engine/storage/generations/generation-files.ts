import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { uuidv7 } from '#shared/uuidv7.ts';
import { type DataDirLayout, generationDbPath } from '../data-dir.ts';
import { fileState } from '../managed-store.ts';

/** A generation's database as shown to people, from the data directory on. */
export function generationRelPath(generationId: string): string {
  return `generations/${generationId}/workspace.db`;
}

/** The next free name in the count that the current one belongs to; one made from the time when there is none. */
export function nextGenerationId(currentId: string, generationsDir: string): string {
  const digits = /^g(\d+)$/.exec(currentId)?.[1];
  for (let step = 1; digits !== undefined && step <= 10_000; step += 1) {
    const count = String(Number(digits) + step).padStart(Math.max(4, digits.length), '0');
    if (!existsSync(join(generationsDir, `g${count}`))) return `g${count}`;
  }
  return `g_${uuidv7().replaceAll('-', '').slice(0, 12)}`;
}

/** Every generation on disk, the active one included. */
export function listGenerationIds(layout: DataDirLayout): string[] {
  if (!existsSync(layout.generationsDir)) return [];
  return readdirSync(layout.generationsDir)
    .filter((id) => existsSync(generationDbPath(layout, id)))
    .sort();
}

export function listGenerationDbPaths(layout: DataDirLayout): string[] {
  return listGenerationIds(layout).map((id) => generationDbPath(layout, id));
}

/** The database files that only an existing workspace has, as shown to people. */
export function existingStoreFiles(layout: DataDirLayout): string[] {
  return [
    ...(fileState(layout.dfsDb) === 'absent' ? [] : ['dfs.db']),
    ...(fileState(layout.gscDb) === 'absent' ? [] : ['gsc.db']),
    ...listGenerationIds(layout).map(generationRelPath),
  ];
}
