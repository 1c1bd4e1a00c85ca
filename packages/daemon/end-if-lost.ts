import { relative } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileIdentity } from '#engine/storage/file-identity.ts';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { SocketServer } from './server/socket-server.ts';
import type { ServiceContext } from './service-context.ts';

/** Somebody who deletes the whole folder is done by then. What they wanted gone is not put back. */
const DELETION_MS = 2000;

/**
 * Ends a service whose program or data directory is no longer where it was, and answers why. Null while both are in
 * their place.
 */
export async function endIfLost(
  { stores, requestStop }: Pick<ServiceContext, 'stores' | 'requestStop'>,
  server?: SocketServer,
): Promise<AppError | null> {
  const lost = lostProgram() ?? (await lostDataDir(stores, server));
  if (lost) requestStop(lost);
  return lost;
}

/**
 * Much of the program is loaded only once it is needed. An update leaves the files of the build that runs, so only who
 * moves or deletes the whole folder takes them away.
 */
function lostProgram(): AppError | null {
  try {
    if (fileIdentity(import.meta.filename) !== 'absent') return null;
  } catch {
    // A drive that can't be read just now is not gone.
    return null;
  }
  return new AppError(
    'maintenance',
    `The folder of ${PRODUCT_NAME} itself was moved or deleted while the service was running, so the service ends.`,
    {},
    `Start ${PRODUCT_NAME} from where that folder is now.`,
  );
}

/**
 * Why nothing more may be saved, or null while the data directory and its databases are where they were. When one is
 * moved or replaced, what is open goes on taking what nobody will ever find again. Deleted ones are put back, as is the
 * service's socket.
 */
async function lostDataDir(stores: WorkspaceManager, server?: SocketServer): Promise<AppError | null> {
  if (stores.isInPlace() && stores.lostFiles().length === 0 && !server?.isLost()) return null;
  if (stores.isInPlace()) await wait(DELETION_MS);
  const { root: dataDir } = stores.layout;
  if (!stores.isInPlace()) {
    return new AppError(
      'storage_unavailable',
      'The data folder was moved or deleted while the service was using it. Nothing more was saved, and the service ends.',
      { dataDir },
      `Put the folder back if it was moved by mistake. ${PRODUCT_NAME} starts with a new, empty one otherwise.`,
    );
  }
  stores.putBack();
  // The system takes the folder of a socket away when its owner logs out, and makes it again at the next login.
  await server?.putBack().catch(() => {});
  const files = new Set(stores.lostFiles().map((path) => relative(dataDir, path.replace(/-wal$/, ''))));
  if (files.size === 0) return null;
  return new AppError(
    'storage_unavailable',
    `Another program replaced or deleted ${[...files].join(' and ')} while the service was using it. Nothing more was saved, and the service ends.`,
    { reason: 'file_replaced', dataDir, files: [...files] },
    `Keep the data folder out of folders that are synchronised. If anything is missing when ${PRODUCT_NAME} starts again, it says how to get that back.`,
  );
}
