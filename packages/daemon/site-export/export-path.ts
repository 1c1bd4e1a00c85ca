/*
 * Turns the wanted path of an export into a whole one, or throws an error that names the field at
 * fault. It only looks and creates nothing.
 */
import { lstatSync, realpathSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { isInside } from '#engine/storage/is-inside.ts';
import { nameTaken } from '#engine/storage/name-new-file.ts';
import { wholePath } from '#engine/storage/whole-path.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** A whole path to a new zip file, outside the data folder: what lies in there goes with the site. */
export function exportPath(path: string, dataDir: string): string {
  const whole = wholePath(path, 'outputPath');
  const refuse = (message: string) => new AppError('invalid_input', message, { field: 'outputPath' });
  if (!whole.toLowerCase().endsWith('.zip')) throw refuse('The name of the file ends in .zip.');
  if (!statSync(dirname(whole), { throwIfNoEntry: false })?.isDirectory()) {
    throw refuse('The folder for the file does not exist.');
  }
  // Links are resolved first, or a link elsewhere could lead into the data folder. Only the parent
  // is resolved, as the file itself doesn't exist yet.
  if (isInside(join(realpathSync(dirname(whole)), basename(whole)), realpathSync(dataDir))) {
    throw refuse('Choose a folder outside the data folder, from which the site may be removed.');
  }
  // Unlike statSync, this also finds a link whose target is gone.
  if (lstatSync(whole, { throwIfNoEntry: false })) throw nameTaken(whole);
  return whole;
}
