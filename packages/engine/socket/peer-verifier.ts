import type { Socket } from 'node:net';
import { AppError, type ErrorDetails } from '#shared/errors/app-error.ts';

/** Finds out who is at the other end of an accepted connection, before anything is read from it. */
export interface PeerVerifier {
  /** The control in force. */
  check(): 'peer-uid' | 'peer-credentials' | 'permissions' | 'refused';
  /** Fails unless the peer is the expected user's. Then close the connection without a word. */
  verify(connection: Socket, expectedUid: number): Promise<PeerIdentity>;
}

export interface PeerIdentity {
  uid: number;
  /** The processes that hold the other end, where the system tells. */
  pids: number[];
  /** The other end's inode, or 0 where the system does not tell. */
  peerInode: number;
}

/** The descriptor of an accepted connection, which Node.js keeps on the connection's handle. */
export function descriptorOf(connection: Socket): number {
  const { _handle } = connection as { _handle?: { fd?: unknown } | null };
  const fd = _handle?.fd;
  if (Number.isInteger(fd) && (fd as number) >= 0) return fd as number;
  throw peerRefused('Could not inspect peer socket descriptor; rejecting connection fail-closed.');
}

export function peerRefused(message: string, details?: ErrorDetails): AppError {
  return new AppError('unauthorized', message, details);
}

export function otherUser(expectedUid: number, actualEffectiveUid: number | null): AppError {
  return peerRefused('Unix socket peer UID does not match daemon process UID; connection rejected.', {
    expectedUid,
    actualEffectiveUid,
  });
}
