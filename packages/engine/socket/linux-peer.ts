import { execFile } from 'node:child_process';
import { fstatSync } from 'node:fs';
import { readdir, readFile, readlink } from 'node:fs/promises';
import { promisify } from 'node:util';
import { AppError } from '#shared/errors/app-error.ts';
import {
  descriptorOf,
  otherUser,
  type PeerIdentity,
  type PeerVerifier,
  peerRefused,
} from './peer-verifier.ts';
import { MAX_SOCKET_FRAME_BYTES } from './wire-messages.ts';

/** One end of a connection in the kernel's table of Unix sockets. */
export interface SocketTableEntry {
  localIno: number;
  peerIno: number;
  /** The processes that hold this end, as far as we may see them. */
  pids: number[];
}

const run = promisify(execFile);

/**
 * Node.js cannot ask the kernel for a peer's user, so the peer is looked up in the kernel's socket table, and the user
 * of each process that holds it in the process's status.
 */
export function createLinuxPeerUidVerifier(
  execSs: () => Promise<string> = defaultExecSs,
  readProcStatus: (pid: number) => Promise<string> = (pid) => readFile(`/proc/${pid}/status`, 'utf8'),
  fstatInode: (fd: number) => number = (fd) => fstatSync(fd).ino,
  holdsSocket: (pid: number, inode: number) => Promise<boolean> = processHoldsSocket,
): PeerVerifier {
  const readTable = shared(async () =>
    (await execSs()).split('\n').flatMap((line) => parseSsUnixLine(line) ?? []),
  );

  async function lookAtPeer(inode: number, expectedUid: number): Promise<PeerIdentity> {
    const table = await orRefuse(
      readTable,
      'Peer UID verification failed (unable to query Linux Unix socket table); rejecting connection fail-closed.',
    );
    const { localIno: peerInode, pids } = findPeer(table, inode);
    for (const pid of pids) {
      const status = await orRefuse(() => readProcStatus(pid), UNREADABLE_STATUS);
      const uids = parseProcStatusUids(status);
      if (!uids) throw peerRefused(UNREADABLE_STATUS);
      if (uids.realUid !== expectedUid || uids.effectiveUid !== expectedUid) {
        throw otherUser(expectedUid, uids.effectiveUid);
      }
      // Anyone can give a socket a name that reads like lines of the table, naming a process of ours.
      if (!(await orRefuse(() => holdsSocket(pid, peerInode), UNVERIFIED_PEER))) {
        throw peerRefused(UNVERIFIED_PEER);
      }
    }
    return { uid: expectedUid, pids, peerInode };
  }

  return {
    check: () => 'peer-uid',
    async verify(connection, expectedUid) {
      const fd = descriptorOf(connection);
      const inode = await orRefuse(
        () => fstatInode(fd),
        'Could not stat peer socket descriptor; rejecting connection.',
      );
      try {
        return await lookAtPeer(inode, expectedUid);
      } catch (error) {
        const isOtherUser = 'expectedUid' in (error as AppError).details;
        if (isOtherUser) throw error;
        // On a busy computer the table may take too long to read. And for a moment it also names a program that the
        // peer is just starting, which has let go of the connection by the time we look.
        return lookAtPeer(inode, expectedUid);
      }
    },
  };
}

const UNREADABLE_STATUS = 'Could not read peer process UID from /proc; rejecting connection fail-closed.';
const UNVERIFIED_PEER =
  'Could not verify peer process ownership for Unix socket connection; rejecting fail-closed.';

/** The kernel's established Unix connections, with the processes that hold them. */
export async function defaultExecSs(): Promise<string> {
  for (const program of ['/usr/bin/ss', '/sbin/ss', 'ss']) {
    try {
      const args = ['-x', '-p', '-n', '-H', 'state', 'established'];
      const { stdout } = await run(program, args, { timeout: 2000, maxBuffer: MAX_SOCKET_FRAME_BYTES });
      return stdout;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    }
  }
  const message = 'Could not execute ss to inspect Unix domain socket peer credentials.';
  throw Object.assign(new Error(message), { code: 'ENOENT' });
}

/** Without it, the service would refuse everybody, and tell nobody why. */
export async function assertHasSs(): Promise<void> {
  await defaultExecSs().catch(({ code }) => {
    // A busy computer may only have needed longer.
    if (code !== 'ENOENT') return;
    throw new AppError(
      'provider_unavailable',
      'The background service needs the command `ss`: install the package iproute2 (Debian, Ubuntu) or iproute (Fedora).',
    );
  });
}

/** Reads a line of the table from its end, since the socket's name in it may hold blanks, or anything else. */
export function parseSsUnixLine(line: string): SocketTableEntry | null {
  const fields = /^u_str\s.*\s(\d+)\s+\S+\s+(\d+)(?:\s+users:\((.*)\))?$/.exec(line.trim());
  if (!fields) return null;
  const [, localIno, peerIno, users = ''] = fields;
  const pids = [...users.matchAll(/pid=(\d+)/g)].map(([, pid]) => Number(pid)).filter((pid) => pid > 0);
  const entry = { localIno: Number(localIno), peerIno: Number(peerIno), pids: [...new Set(pids)] };
  return entry.localIno > 0 && entry.peerIno > 0 ? entry : null;
}

export function parseProcStatusUids(text: string): { realUid: number; effectiveUid: number } | null {
  const uids = /^Uid:\s+(\d+)\s+(\d+)\s+\d+\s+\d+/m.exec(text);
  return uids && { realUid: Number(uids[1]), effectiveUid: Number(uids[2]) };
}

/**
 * Everyone who asks while a reading is under way shares the next one, which shows all that was there when they asked.
 * Otherwise a hundred connections at once would wait for a hundred runs of `ss`.
 */
function shared<Value>(read: () => Promise<Value>): () => Promise<Value> {
  let latest: Promise<unknown> = Promise.resolve();
  let next: Promise<Value> | null = null;
  const begin = () => {
    next = null;
    const reading = read();
    latest = reading.catch(() => {});
    return reading;
  };
  return () => {
    next ??= latest.then(begin);
    return next;
  };
}

/** The other end of our socket, held by at least one process that we may see. */
function findPeer(entries: SocketTableEntry[], inode: number): SocketTableEntry {
  const own = entries.find(({ localIno }) => localIno === inode);
  if (!own) {
    throw peerRefused(
      'Accepted Unix socket inode was not found in established table; rejecting connection fail-closed.',
    );
  }
  const peer = entries.find(({ localIno, peerIno }) => localIno === own.peerIno && peerIno === inode);
  // The table shows a process only to those who may look into it: another user's peer has none.
  if (!peer || peer.pids.length === 0) throw peerRefused(UNVERIFIED_PEER);
  return peer;
}

async function processHoldsSocket(pid: number, inode: number): Promise<boolean> {
  const folder = `/proc/${pid}/fd`;
  for (const fd of await readdir(folder)) {
    // A descriptor may close while we look.
    const target = await readlink(`${folder}/${fd}`).catch(() => null);
    if (target === `socket:[${inode}]`) return true;
  }
  return false;
}

async function orRefuse<Value>(work: () => Value | Promise<Value>, message: string): Promise<Value> {
  try {
    return await work();
  } catch {
    throw peerRefused(message);
  }
}
