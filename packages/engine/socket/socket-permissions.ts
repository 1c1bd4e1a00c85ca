import { lstatSync, type Stats } from 'node:fs';
import { dirname } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';

/** Examines a path without following symbolic links. */
export type Lstat = (path: string) => Stats;

/** The process's effective user, or null on Windows. */
export function currentPosixUid(): number | null {
  return process.geteuid?.() ?? null;
}

/**
 * Holds the socket and its folder to their one user. What the file system itself refuses is thrown unchanged, so that a
 * missing socket can be told from an open one.
 */
export function assertSocketPermissions(socketPath: string, uid: number, lstat: Lstat = lstatSync): void {
  assertPrivateFolder(dirname(socketPath), uid, lstat);
  const socket = lstat(socketPath);
  if (!socket.isSocket() || socket.uid !== uid) {
    throw refusal('socket_owner', 'Daemon socket is not a socket owned by the current user.');
  }
  if ((socket.mode & 0o177) !== 0) {
    throw refusal('socket_mode', 'Daemon socket is open to other users (it must be mode 0600).');
  }
}

/** The part of the rule that the socket's folder has to meet. */
export function assertPrivateFolder(path: string, uid: number, lstat: Lstat = lstatSync): void {
  const folder = lstat(path);
  if (!folder.isDirectory() || folder.uid !== uid) {
    throw refusal(
      'socket_dir_owner',
      'Daemon socket directory is not a regular directory owned by the current user.',
    );
  }
  if ((folder.mode & 0o077) !== 0) {
    throw refusal(
      'socket_dir_mode',
      'Daemon socket directory is open to other users (it must be mode 0700).',
    );
  }
}

/** The client's check before it connects. On Windows the handshake takes its place. */
export function verifySocketTargetOwnership(socketPath: string, lstat: Lstat = lstatSync): void {
  if (process.platform === 'win32') return;
  const uid = currentPosixUid();
  if (uid === null) throw new AppError('unauthorized', 'Cannot determine current POSIX UID.');
  // Throws where no service has begun to listen. That one will see to the folder when it starts.
  lstat(socketPath);
  try {
    assertSocketPermissions(socketPath, uid, lstat);
  } catch (error) {
    throw error instanceof AppError ? withConsequence(error, 'refusing to connect.') : error;
  }
}

/** The same refusal, saying what came of it. */
export function withConsequence({ code, message, details }: AppError, consequence: string): AppError {
  return new AppError(code, `${message.replace(/\.$/, '')}; ${consequence}`, details);
}

function refusal(reason: string, message: string): AppError {
  return new AppError('unauthorized', message, { reason });
}
