import { statSync } from 'node:fs';
import { type FreeBytes, freeBytesAt } from '#engine/backup/free-space.ts';
import { roomForCopies } from '#engine/backup/write-backup.ts';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';

/** Free by how much more than a backup takes now: the search history grows without end, and other files on the drive too. */
const MARGIN = 1.5;

/** A drive that will soon have no room for another backup. */
export interface ShortDrive {
  folder: string;
  neededBytes: number;
}

/** Looks after a backup whether there is room for many more: one is written before the oldest goes. */
export function findShortDrive(
  { layout: { root }, authority }: WorkspaceManager,
  backup: { folder: string; bytes: number },
  freeBytes?: FreeBytes,
): ShortDrive | null {
  const copies = { folder: root, neededBytes: roomForCopies(root, authority.active_generation_id) };
  const archive = { folder: backup.folder, neededBytes: backup.bytes };
  const isOneDrive = statSync(root).dev === statSync(backup.folder).dev;
  const drives = isOneDrive
    ? [{ ...archive, neededBytes: archive.neededBytes + copies.neededBytes }]
    : [copies, archive];
  return drives.find((drive) => isShort(drive, freeBytes)) ?? null;
}

export function isShort({ folder, neededBytes }: ShortDrive, freeBytes: FreeBytes = freeBytesAt): boolean {
  const free = freeBytes(folder);
  return free !== null && free < MARGIN * neededBytes;
}
