import { statSync } from 'node:fs';
import type { DataDirLayout } from '#engine/storage/data-dir.ts';
import { createPrivateFolder } from '#engine/storage/private-folder.ts';
import { wholePath } from '#engine/storage/whole-path.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** Where exports go: into the service's own folder for them, or one that the owner chose. */
export function exportFolder({ reportsDir }: DataDirLayout, chosen: string | undefined): string {
  if (!chosen) {
    createPrivateFolder(reportsDir);
    return reportsDir;
  }
  const folder = wholePath(chosen, 'outputDir');
  if (statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return folder;
  throw new AppError('invalid_input', 'The folder for the reports does not exist.', { field: 'outputDir' });
}
