import { lstatSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { isInside, realPath } from '#engine/storage/is-inside.ts';
import { nameTaken } from '#engine/storage/name-new-file.ts';
import { wholePath } from '#engine/storage/whole-path.ts';
import { BACKUP_FILE_EXTENSION } from '#shared/backup-schedule.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** A whole path to a new backup, which takes the place of no other file: an earlier one may have another passphrase. */
export function backupPath(path: string, { layout }: WorkspaceManager): string {
  const whole = wholePath(path, 'outputPath');
  const refuse = (message: string) => new AppError('invalid_input', message, { field: 'outputPath' });
  if (!whole.endsWith(BACKUP_FILE_EXTENSION)) {
    throw refuse(`The name of a backup file ends in ${BACKUP_FILE_EXTENSION}.`);
  }
  if (!statSync(dirname(whole), { throwIfNoEntry: false })?.isDirectory()) {
    throw refuse('The folder for the backup does not exist.');
  }
  assertOutside(whole, layout.root, 'outputPath');
  if (lstatSync(whole, { throwIfNoEntry: false })) throw nameTaken(whole);
  return whole;
}

/** Compared also by where the names lead: a link can point into the data folder. */
export function assertOutside(path: string, dataDir: string, field: string): void {
  if (!isInside(path, dataDir) && !isInside(realPath(path), realPath(dataDir))) return;
  throw new AppError(
    'invalid_input',
    'Choose a folder outside the data folder: a backup in it would be lost with it.',
    { field },
  );
}

export function existingBackup(path: string): string {
  const whole = wholePath(path, 'archivePath');
  if (statSync(whole, { throwIfNoEntry: false })?.isFile()) return whole;
  throw new AppError('not_found', 'The backup file does not exist.', { reason: 'backup_missing' });
}
