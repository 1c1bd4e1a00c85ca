import { chmodSync, lstatSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { connect } from 'node:net';
import { dirname } from 'node:path';
import { assertPrivateFolder, currentPosixUid } from '#engine/socket/socket-permissions.ts';
import { createPrivateFolder } from '#engine/storage/private-folder.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** What the system has room for in a socket's address. */
const LONGEST_SOCKET_PATH = process.platform === 'darwin' ? 103 : 107;

/** Sees to a private folder for the socket. Refuses what would keep every client out, before there is a workspace. */
export function prepareSocketFolder(socketPath: string): void {
  const uid = currentPosixUid();
  if (uid === null) return;
  assertShortEnough(socketPath);
  const folder = dirname(socketPath);
  createPrivateFolder(folder);
  const found = lstatSync(folder);
  // People make the folder themselves, open to others as usual. While it is empty, nobody loses anything by closing it.
  // Only a log may be there already, of whoever starts the service in the background.
  const isNew = () => readdirSync(folder).every((name) => name === 'logs');
  if (found.isDirectory() && found.uid === uid && isNew()) chmodSync(folder, 0o700);
  try {
    assertPrivateFolder(folder, uid);
  } catch (error) {
    const { code, message, details } = error as AppError;
    const next =
      details.reason === 'socket_dir_mode'
        ? `\`chmod 700 ${folder}\` closes it to them.`
        : 'Use a folder of your own, and name the folder itself rather than a link to it.';
    throw new AppError(code, message, details, next);
  }
}

/** Removes the socket that a service which was killed has left behind, and nothing else. */
export async function clearSocketPath(socketPath: string): Promise<void> {
  const left = lstatSync(socketPath, { throwIfNoEntry: false });
  if (!left) return;
  if (!left.isSocket() || (await isListening(socketPath))) {
    throw new AppError(
      'conflict',
      `${socketPath} is in use by something else.`,
      { socketPath },
      'Use another path for the socket.',
    );
  }
  rmSync(socketPath);
}

/**
 * Closes a listener, which removes whatever lies at its socket's path. After the data directory was moved or deleted,
 * that can be the socket of the service that followed.
 */
export function sparingOthers(socketPath: string, ownFile: number | null, close: () => void): void {
  const found = ownFile === null ? null : lstatSync(socketPath, { throwIfNoEntry: false });
  const isOthers = found && found.ino !== ownFile;
  const aside = `${socketPath}.aside`;
  if (isOthers) renameSync(socketPath, aside);
  close();
  if (isOthers) renameSync(aside, socketPath);
}

function isListening(socketPath: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(socketPath, () => {
      socket.destroy();
      resolve(true);
    });
    socket.on('error', () => resolve(false));
  });
}

function assertShortEnough(socketPath: string): void {
  const bytes = Buffer.byteLength(socketPath);
  if (bytes <= LONGEST_SOCKET_PATH) return;
  throw new AppError(
    'invalid_input',
    `The path of the service's socket is ${bytes} characters long, and the system allows ${LONGEST_SOCKET_PATH}.`,
    { socketPath },
    'Use a data directory with a shorter path.',
  );
}
