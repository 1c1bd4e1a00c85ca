import { statSync } from 'node:fs';
import { dirname } from 'node:path';
import { listBackupVerifications } from '#engine/storage/control/backup-verifications.ts';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { isInside, realPath } from '#engine/storage/is-inside.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { wholePath } from '#engine/storage/whole-path.ts';
import { BACKUP_FILE_EXTENSION } from '#shared/backup-schedule.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** A whole path to a new backup. It may take the place of an earlier one of this workspace, and of no other file. */
export function backupPath(path: string, { control, layout }: WorkspaceManager): string {
  const whole = wholePath(path, 'outputPath');
  const refuse = (message: string) => new AppError('invalid_input', message, { field: 'outputPath' });
  if (!whole.endsWith(BACKUP_FILE_EXTENSION)) {
    throw refuse(`The name of a backup file ends in ${BACKUP_FILE_EXTENSION}.`);
  }
  if (!statSync(dirname(whole), { throwIfNoEntry: false })?.isDirectory()) {
    throw refuse('The folder for the backup does not exist.');
  }
  assertOutside(whole, layout.root, 'outputPath');
  const there = statSync(whole, { throwIfNoEntry: false });
  if (there?.isDirectory()) throw refuse('There is a folder of that name.');
  if (there && there.size !== writtenBytes(control, whole)) {
    // Backups are named after their day, so another computer's may have the same name in a shared folder.
    throw new AppError(
      'conflict',
      'There is a file of that name already, which is no backup of this workspace. It was left as it is.',
      { reason: 'file_exists', field: 'outputPath' },
      'Choose another name.',
    );
  }
  return whole;
}

/** The size of the backup that this workspace last wrote to a path. */
function writtenBytes(control: ControlStore, path: string): unknown {
  return listBackupVerifications(control, { limit: 500 })
    .filter(({ kind }) => kind === 'export')
    .map(({ detail_json }) => safeJsonObject(detail_json))
    .find(({ archivePath }) => archivePath === path)?.bytes;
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
