/*
 * Checks which manager is chosen from platform, environment and install manifest, and then that
 * the manager for unsupported systems hands its reason to whoever asks.
 */
import { expect, test } from 'vitest';
import { parseInstallManifest } from '../../install/install-manifest.ts';
import { APPIMAGE_SERVICE_REASON, createServiceManager } from './create-service-manager.ts';

/**
 * The second argument is what matters here: it places the manifest inside the mount folder that
 * the next constant names.
 */
const installed = parseInstallManifest(
  JSON.stringify({
    format: 1,
    product: 'drumel',
    version: '1.0.0',
    cliEntry: 'cli.js',
    cliCommand: './drumel',
    nodeExecutable: './node',
    playbooksDir: 'playbooks',
    thirdPartyNotices: 'notices.json',
  }),
  '/tmp/.mount_Drumel/opt/install.json',
);
/**
 * The spaces and the closing slash have to be stripped before the folder can match the manifest's
 * path.
 */
const mounted = { APPIMAGE: '/home/kim/Drumel.AppImage', APPDIR: ' /tmp/.mount_Drumel/ ' };

// "/tmp/.mount" begins the manifest's path as text but is not a folder above it, so that install
// keeps systemd. A checkout has no manifest and keeps systemd too, although it inherited the
// AppImage's variables.
test.each([
  ['a Linux install', 'linux', {}, installed, 'systemd'],
  ['an AppImage', 'linux', mounted, installed, 'unsupported'],
  ['an install beside the mount', 'linux', { ...mounted, APPDIR: '/tmp/.mount' }, installed, 'systemd'],
  ['a blank APPIMAGE', 'linux', { ...mounted, APPIMAGE: ' ' }, installed, 'systemd'],
  ['a checkout opened from an AppImage', 'linux', mounted, null, 'systemd'],
  ['macOS', 'darwin', mounted, installed, 'launchd'],
  ['Windows', 'win32', {}, installed, 'task-scheduler'],
  ['any other system', 'freebsd', {}, installed, 'unsupported'],
] as const)('%s', (_, platform, env, build, kind) => {
  const manager = createServiceManager({ platform, env, installed: build });
  expect(manager).toMatchObject({ kind, supported: kind !== 'unsupported' });
});

test('where no login service applies, every answer says why', async () => {
  const appImage = createServiceManager({ platform: 'linux', env: mounted, installed });
  expect((await appImage.status()).reason).toBe(APPIMAGE_SERVICE_REASON);

  const other = createServiceManager({ platform: 'freebsd' });
  const reason = 'Drumel has no background service for freebsd; the desktop app starts the daemon itself.';
  expect(await other.status()).toMatchObject({ available: false, reason });
  expect(await other.disable()).toMatchObject({ ok: false, error: reason });
  // Start answers like a tool that failed, so the reason travels as standard error.
  expect(await other.start()).toEqual({ code: 1, stdout: '', stderr: reason });
});
