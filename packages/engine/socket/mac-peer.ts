import { AppError } from '#shared/errors/app-error.ts';
import { loadMacNative, type MacNative } from '../keyring/mac-native.ts';
import { descriptorOf, otherUser, type PeerVerifier, peerRefused } from './peer-verifier.ts';
import { assertSocketPermissions, type Lstat, withConsequence } from './socket-permissions.ts';

const CONSEQUENCE = 'rejecting connection fail-closed.';

/**
 * macOS itself holds whoever connects to the socket's permissions, so those are checked again for each connection.
 * Where the native module is present, the kernel also says who the peer is.
 */
export function createDarwinPeerUidVerifier(
  socketPath: string,
  loadNative: () => MacNative | null = loadMacNative,
  lstat?: Lstat,
): PeerVerifier {
  let native: MacNative | null | undefined;
  const credentialsQuery = () => {
    if (native === undefined) native = loadNative();
    return native?.peerCredentials;
  };
  return {
    check: () => (credentialsQuery() ? 'peer-credentials' : 'permissions'),
    async verify(connection, expectedUid) {
      assertStillPrivate(socketPath, expectedUid, lstat);
      const query = credentialsQuery();
      if (!query) return { uid: expectedUid, pids: [], peerInode: 0 };
      const { uid, pid } = askKernel(query, descriptorOf(connection));
      if (uid !== expectedUid) throw otherUser(expectedUid, uid);
      return { uid, pids: Number.isInteger(pid) && (pid as number) > 0 ? [pid as number] : [], peerInode: 0 };
    },
  };
}

function assertStillPrivate(socketPath: string, uid: number, lstat?: Lstat): void {
  try {
    assertSocketPermissions(socketPath, uid, lstat);
  } catch (error) {
    if (error instanceof AppError) throw withConsequence(error, CONSEQUENCE);
    throw peerRefused(`the socket could not be inspected; ${CONSEQUENCE}`, { reason: 'socket_unreadable' });
  }
}

function askKernel(
  query: NonNullable<MacNative['peerCredentials']>,
  fd: number,
): { uid: number; pid: unknown } {
  const message = `Could not read peer credentials for the socket; ${CONSEQUENCE}`;
  let answer: { uid?: unknown; pid?: unknown; error?: unknown } | null | undefined;
  try {
    answer = query(fd) as typeof answer;
  } catch {
    throw peerRefused(message);
  }
  const { uid, pid, error } = answer ?? {};
  if (error === undefined && Number.isInteger(uid)) return { uid: uid as number, pid };
  throw peerRefused(message, { errno: typeof error === 'number' ? error : null });
}
