import { statSync } from 'node:fs';
import { dirname } from 'node:path';
import { isInside, realPath } from '#engine/storage/is-inside.ts';
import { wholePath } from '#engine/storage/whole-path.ts';
import { BACKUP_FILE_EXTENSION } from '#shared/backup-schedule.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** A whole path to a new backup. */
export function backupPath(path: string, dataDir: string): string {
  const whole = wholePath(path, 'outputPath');
  const refuse = (message: string) => new AppError('invalid_input', message, { field: 'outputPath' });
  if (!whole.endsWith(BACKUP_FILE_EXTENSION)) {
    throw refuse(`The name of a backup file ends in ${BACKUP_FILE_EXTENSION}.`);
  }
  if (!statSync(dirname(whole), { throwIfNoEntry: false })?.isDirectory()) {
    throw refuse('The folder for the backup does not exist.');
  }
  if (statSync(whole, { throwIfNoEntry: false })?.isDirectory()) {
    throw refuse('There is a folder of that name.');
  }
  assertOutside(whole, dataDir, 'outputPath');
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
