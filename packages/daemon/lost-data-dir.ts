import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';

/**
 * Why nothing more may be saved, or null while the data directory is where it was. When it is moved or deleted, its
 * open databases go on taking what nobody will ever find again.
 */
export function lostDataDir(stores: WorkspaceManager): AppError | null {
  if (stores.isInPlace()) return null;
  return new AppError(
    'storage_unavailable',
    'The data folder was moved or deleted while the service was using it. Nothing more was saved, and the service ends.',
    { dataDir: stores.layout.root },
    `Put the folder back if it was moved by mistake. ${PRODUCT_NAME} starts with a new, empty one otherwise.`,
  );
}
