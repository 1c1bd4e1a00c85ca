import { chmodSync, mkdirSync, symlinkSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { socketPair } from '#test/support/socket-pair.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import type { MacNative } from '../keyring/mac-native.ts';
import { selectSocketAccessControl } from './access-control.ts';
import { createLinuxPeerUidVerifier, parseSsUnixLine } from './linux-peer.ts';
import { verifySocketTargetOwnership } from './socket-permissions.ts';

const uid = process.geteuid!();

test('a client connects only to a private socket in a private folder, both its own', async () => {
  const { socketPath } = await socketPair();
  const refusal = (path: string, reason: string) =>
    expect(() => verifySocketTargetOwnership(path), reason).toThrow(
      expect.objectContaining({ code: 'unauthorized', details: { reason } }),
    );
  verifySocketTargetOwnership(socketPath);
  chmodSync(socketPath, 0o700);
  refusal(socketPath, 'socket_mode');
  chmodSync(dirname(socketPath), 0o710);
  refusal(socketPath, 'socket_dir_mode');
  expect(() => verifySocketTargetOwnership(socketPath)).toThrow(
    'Daemon socket directory is open to other users (it must be mode 0700); refusing to connect.',
  );
  const link = join(temporaryFolder(), 'link');
  symlinkSync(dirname(socketPath), link);
  refusal(join(link, 'pair.sock'), 'socket_dir_owner');
  mkdirSync(join(link, 'folder'), { mode: 0o700 });
  expect(() => verifySocketTargetOwnership(join(link, 'folder/none.sock'))).toThrow('ENOENT');
});

test.runIf(process.platform === 'linux')(
  'on Linux the peer is found in the kernel’s own tables',
  async () => {
    const { socketPath, accepted } = await socketPair();
    const { peerVerifier } = selectSocketAccessControl('linux', socketPath);
    expect(await peerVerifier!.verify(accepted, uid)).toMatchObject({ uid, pids: [process.pid] });
    await expect(peerVerifier!.verify(accepted, uid + 1)).rejects.toMatchObject({
      details: { expectedUid: uid + 1, actualEffectiveUid: uid },
    });
  },
);

const ours = 'u_str 0 0 /run/my files/daemon.sock 20 * 30 users:(("drumel",pid=5,fd=9))';

test.each<[string, string, Record<number, [real: number, effective: number]>, boolean]>([
  ['another user’s peer, whose process we cannot see', 'u_str 0 0 * 30 * 20', {}, false],
  [
    'a peer connected to another socket',
    'u_str 0 0 * 30 * 21 users:(("app",pid=7,fd=3))',
    { 7: [uid, uid] },
    false,
  ],
  [
    'a peer that only acts as the user',
    'u_str 0 0 * 30 * 20 users:(("app",pid=7,fd=3))',
    { 7: [uid + 1, uid] },
    false,
  ],
  [
    'a peer shared with another user',
    'u_str 0 0 * 30 * 20 users:(("app",pid=7,fd=3),("x",pid=8,fd=3))',
    { 7: [uid, uid], 8: [0x7777, 0x7777] },
    false,
  ],
  [
    'a socket named after a process of ours',
    'u_str 0 0 @x 30 * 20 users:(("app",pid=7,fd=3)) 30 * 20',
    { 7: [uid, uid] },
    false,
  ],
  [
    'a socket whose name forges a line',
    'u_str 0 0 @x\nu_str 0 0 * 30 * 20 users:(("sh",pid=6,fd=3))\n 30 * 20',
    { 6: [uid, uid] },
    false,
  ],
  [
    'the user’s own application',
    'u_str 0 0 * 30 * 20 users:(("app",pid=7,fd=3),("app",pid=7,fd=4))',
    { 7: [uid, uid] },
    true,
  ],
])('on Linux, %s', async (_name, line, users, admitted) => {
  const { accepted } = await socketPair();
  const verifier = createLinuxPeerUidVerifier(
    async () => `${line}\n${ours}\n`,
    async (pid) => `Name:\tapp\nUid:\t${users[pid]!.join('\t')}\t0\t0\n`,
    () => 20,
    async (pid, inode) => pid !== 6 && inode === 30,
  );
  const verified = verifier.verify(accepted, uid);
  if (admitted) expect(await verified).toEqual({ uid, pids: [7], peerInode: 30 });
  else await expect(verified).rejects.toMatchObject({ code: 'unauthorized' });
});

test('on Linux, connections that come while the table is read share the next reading', async () => {
  const { accepted } = await socketPair();
  const readings: PromiseWithResolvers<string>[] = [];
  const verifier = createLinuxPeerUidVerifier(
    () => {
      readings.push(Promise.withResolvers());
      return readings.at(-1)!.promise;
    },
    async () => `Uid:\t${uid}\t${uid}\t0\t0\n`,
    () => 20,
    async () => true,
  );
  const verify = () => verifier.verify(accepted, uid);
  const first = verify();
  await expect.poll(() => readings).toHaveLength(1);
  const others = [verify(), verify(), verify()];
  // This table may have been made before the others connected, so it says nothing about them.
  readings[0]!.resolve('');
  const table = `u_str 0 0 * 30 * 20 users:(("app",pid=7,fd=3))\n${ours}\n`;
  await expect.poll(() => readings).toHaveLength(2);
  readings[1]!.resolve(table);
  expect(await Promise.all(others)).toHaveLength(3);
  // The first one looks once more, where it was not found.
  await expect.poll(() => readings).toHaveLength(3);
  readings[2]!.resolve(table);
  await first;
});

test('on Linux, a table that a busy computer could not read in time is read once more', async () => {
  const { accepted } = await socketPair();
  let readings = 0;
  const verify = (readAtTry: number) => {
    readings = 0;
    return createLinuxPeerUidVerifier(
      async () => {
        readings += 1;
        if (readings < readAtTry) throw Object.assign(new Error('timed out'), { killed: true });
        return `u_str 0 0 * 30 * 20 users:(("app",pid=7,fd=3))\n${ours}\n`;
      },
      async () => `Uid:\t${uid}\t${uid}\t0\t0\n`,
      () => 20,
      async () => true,
    ).verify(accepted, uid);
  };
  await expect(verify(2)).resolves.toMatchObject({ pids: [7] });
  await expect(verify(3)).rejects.toThrow('unable to query Linux Unix socket table');
  expect(readings).toBe(2);
});

test('on Linux, a program that the peer was just starting keeps nobody out', async () => {
  const { accepted } = await socketPair();
  const pids = [7, 8];
  const verifier = createLinuxPeerUidVerifier(
    async () => {
      const users = pids.map((pid) => `("app",pid=${pid},fd=3)`);
      return `u_str 0 0 * 30 * 20 users:(${users})\n${ours}\n`;
    },
    async () => `Uid:\t${uid}\t${uid}\t0\t0\n`,
    () => 20,
    async (pid) => {
      // It lets go of everything that was its parent's once it runs.
      if (pid === 8) pids.pop();
      return pid === 7;
    },
  );
  expect(await verifier.verify(accepted, uid)).toMatchObject({ pids: [7] });
});

test('a line of the socket table is read from its end', () => {
  expect(parseSsUnixLine(ours)).toEqual({ localIno: 20, peerIno: 30, pids: [5] });
  expect(parseSsUnixLine('u_dgr 0 0 * 20 * 30')).toBeNull();
  expect(parseSsUnixLine('u_str 0 0 * 20 * 0')).toBeNull();
});

test.each<[string, MacNative | null, object]>([
  ['without the native module', null, { uid, pids: [] }],
  ['by the kernel’s word', { peerCredentials: () => ({ uid, pid: 7 }) }, { uid, pids: [7] }],
  [
    'of another user',
    { peerCredentials: () => ({ uid: uid + 1 }) },
    { details: { expectedUid: uid, actualEffectiveUid: uid + 1 } },
  ],
  ['when the kernel does not tell', { peerCredentials: () => ({ error: 57 }) }, { details: { errno: 57 } }],
])('on macOS, a peer %s', async (_name, native, outcome) => {
  const { socketPath, accepted } = await socketPair();
  const { peerVerifier } = selectSocketAccessControl('darwin', socketPath, () => native);
  expect(await peerVerifier!.verify(accepted, uid).catch((error) => error)).toMatchObject(outcome);
  chmodSync(socketPath, 0o666);
  await expect(peerVerifier!.verify(accepted, uid)).rejects.toThrow(
    'Daemon socket is open to other users (it must be mode 0600); rejecting connection fail-closed.',
  );
});

test('Windows uses the key handshake, and an unknown platform admits nobody', async () => {
  expect(selectSocketAccessControl('win32', 'pipe')).toEqual({ peerVerifier: null, handshake: true });
  const { accepted } = await socketPair();
  const { peerVerifier, handshake } = selectSocketAccessControl('freebsd', 'socket');
  expect(handshake).toBe(false);
  await expect(peerVerifier!.verify(accepted, uid)).rejects.toThrow('on this platform (freebsd)');
});
