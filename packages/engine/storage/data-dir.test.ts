/*
 * Tests where the data directory and its socket are placed, and how the folders are created.
 * Platform and environment are pretended, so the rules of Linux, macOS and Windows can be tested
 * on one machine. Tests that touch the disk work in temporary folders.
 */
import { mkdirSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { pretendEnv, pretendPlatform } from '#test/support/pretend.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { dataDirOverride, defaultDataDir, ensureWorkspaceDirs, layoutFor } from './data-dir.ts';

const installed = { version: '1.0.0' } as Parameters<typeof dataDirOverride>[1];

// Clears the variables that decide the paths, so that the settings of the machine running the
// tests don't change the results.
beforeEach(() => {
  pretendEnv({
    HOME: '/home/owner',
    DRUMEL_DATA_DIR: undefined,
    XDG_DATA_HOME: undefined,
    XDG_RUNTIME_DIR: undefined,
    LOCALAPPDATA: undefined,
  });
});

// Values are trimmed: " /data " gives /data/drumel, and one of blanks alone counts as unset.
// XDG_DATA_HOME has no effect on macOS, and a relative override is resolved against the working
// directory.
test.each([
  ['linux', {}, '/home/owner/.local/share/drumel'],
  ['linux', { XDG_DATA_HOME: ' /data ' }, '/data/drumel'],
  ['linux', { XDG_DATA_HOME: '  ' }, '/home/owner/.local/share/drumel'],
  ['darwin', { XDG_DATA_HOME: '/data' }, '/home/owner/Library/Application Support/drumel'],
  ['win32', { LOCALAPPDATA: '/local' }, '/local/drumel'],
  ['win32', {}, '/home/owner/AppData/Local/drumel'],
  ['linux', { DRUMEL_DATA_DIR: ' work/data ' }, resolve('work/data')],
] as const)('on %s with %o the data directory is %s', (platform, env, expected) => {
  pretendPlatform(platform);
  pretendEnv(env);
  expect(defaultDataDir()).toBe(expected);
});

test('an installed build takes no other data directory, and says so', () => {
  const env = { DRUMEL_DATA_DIR: ' /elsewhere ' };
  // The refused path is still returned as raw, which lets a caller name it in a message.
  expect(dataDirOverride(env, installed)).toEqual({ dir: null, ignored: true, raw: '/elsewhere' });
  expect(dataDirOverride(env, null)).toEqual({ dir: '/elsewhere', ignored: false, raw: '/elsewhere' });
  expect(dataDirOverride({}, installed)).toEqual({ dir: null, ignored: false, raw: null });
});

test("only the user's own data directory has its socket in the session's runtime folder", () => {
  pretendPlatform('linux');
  pretendEnv({ XDG_RUNTIME_DIR: '/run/user/1000' });
  expect(layoutFor().socketPath).toBe('/run/user/1000/drumel/daemon.sock');
  expect(layoutFor('/elsewhere').socketPath).toBe('/elsewhere/daemon.sock');
  pretendEnv({ DRUMEL_DATA_DIR: '/elsewhere' });
  expect(layoutFor().socketPath).toBe('/elsewhere/daemon.sock');
  // Naming the default directory outright counts as using it, even while the environment points
  // elsewhere.
  expect(layoutFor('/home/owner/.local/share/drumel').runtimeDir).toBe('/run/user/1000/drumel');
});

test('on Windows the address follows the key file', () => {
  const root = temporaryFolder();
  pretendPlatform('win32');
  const layout = layoutFor(root);
  expect(layout.socketPath).toMatch(/^\\\\\.\\pipe\\drumel-unkeyed-[0-9a-f]{16}$/);
  writeFileSync(layout.daemonAuthKeyPath, 'a'.repeat(64));
  // The same layout object gives a new address once the key file exists, so socketPath must be
  // worked out at each read and not stored when the layout is made.
  expect(layout.socketPath).toMatch(/^\\\\\.\\pipe\\drumel-[0-9a-f]{32}$/);
});

test('missing folders are made for the user alone, and existing ones left as they are', () => {
  const layout = layoutFor(join(temporaryFolder(), 'new', 'drumel'));
  ensureWorkspaceDirs(layout);
  // The mask drops the file type bits and leaves the permissions.
  const mode = (folder: string) => statSync(folder).mode & 0o777;
  expect([layout.root, layout.generationsDir, layout.reportsDir].map(mode)).toEqual([0o700, 0o700, 0o700]);

  const old = layoutFor(temporaryFolder());
  // Only reportsDir exists beforehand, with wider permissions than a new folder would get, so any
  // tightening would show.
  mkdirSync(old.reportsDir, { mode: 0o755 });
  ensureWorkspaceDirs(old);
  expect(mode(old.reportsDir)).toBe(0o755);
});

test('a data directory that is a link to a drive that is not there is told of as that', () => {
  const folder = temporaryFolder();
  // The link's target is never created, as with a drive that isn't connected.
  symlinkSync(join(folder, 'drive/drumel'), join(folder, 'drumel'));
  const told = expect.stringContaining(`a link to ${join(folder, 'drive/drumel')}, which isn't there`);
  // The link is tried both as the data directory itself and as a folder above it.
  for (const root of ['drumel', 'drumel/below']) {
    expect(() => ensureWorkspaceDirs(layoutFor(join(folder, root)))).toThrow(
      expect.objectContaining({ message: told }),
    );
  }
});
