import { existsSync, statfsSync } from 'node:fs';
import { dirname } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';
import { formatBytes } from '#shared/format-bytes.ts';

export type FreeBytes = (dir: string) => number | null;

/** What this user may still write on the drive of a folder, which needn't exist yet. */
export function freeBytesAt(dir: string): number | null {
  let closest = dir;
  while (!existsSync(closest) && dirname(closest) !== closest) closest = dirname(closest);
  try {
    const { bavail, bsize } = statfsSync(closest);
    return bavail * bsize;
  } catch {
    return null;
  }
}

/** Where the system doesn't say, there is only one way to find out. */
export function requireFreeSpace(dir: string, needed: number, what: string, freeBytes: FreeBytes): void {
  const free = freeBytes(dir);
  if (free === null || free >= needed) return;
  throw new AppError(
    'storage_unavailable',
    `Not enough free disk space for ${what}: it needs about ${formatBytes(needed)}, and ${formatBytes(free)} is free on that drive. Nothing was changed.`,
    { reason: 'disk_full', neededBytes: needed, freeBytes: free },
    'Free up space on that drive, or choose a folder on another drive.',
  );
}
