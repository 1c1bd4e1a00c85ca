import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { onTestFinished } from 'vitest';
import { temporaryFolder } from './temporary-folder.ts';

/** Whether this computer has what a Secret Service of a test's own takes. */
export const HAS_SECRET_SERVICE = ['dbus-daemon', 'gnome-keyring-daemon', 'busctl'].every(
  (tool) => spawnSync(tool, ['--version']).status === 0,
);

const PATH = '/org/freedesktop/secrets';

/** A session bus with an unlocked, empty keyring on it, which the whole test process uses until the test ends. */
export async function startSecretService(): Promise<{ lock(): void }> {
  const folder = temporaryFolder();
  const address = `unix:path=${folder}/bus`;
  useBus(address);
  const bus = runUntilTestEnds('dbus-daemon', [
    '--session',
    '--nofork',
    '--print-address',
    `--address=${address}`,
  ]);
  await once(bus.stdout, 'data');
  const keyring = runUntilTestEnds(
    'gnome-keyring-daemon',
    ['--foreground', '--unlock', '--components=secrets'],
    {
      HOME: folder,
      XDG_RUNTIME_DIR: folder,
    },
  );
  keyring.stdin.end('password');
  while (busctl('status', 'org.freedesktop.secrets') !== 0)
    await new Promise((resolve) => setTimeout(resolve, 20));
  return {
    lock() {
      const login = `${PATH}/collection/login`;
      busctl(
        'call',
        'org.freedesktop.secrets',
        PATH,
        'org.freedesktop.Secret.Service',
        'Lock',
        'ao',
        '1',
        login,
      );
    },
  };
}

/** Points this process at a session bus until the test ends. */
export function useBus(address: string): void {
  const before = process.env.DBUS_SESSION_BUS_ADDRESS;
  process.env.DBUS_SESSION_BUS_ADDRESS = address;
  onTestFinished(() => {
    if (before === undefined) delete process.env.DBUS_SESSION_BUS_ADDRESS;
    else process.env.DBUS_SESSION_BUS_ADDRESS = before;
  });
}

function runUntilTestEnds(program: string, args: string[], env: NodeJS.ProcessEnv = {}) {
  const child = spawn(program, args, { env: { ...process.env, ...env }, stdio: ['pipe', 'pipe', 'ignore'] });
  onTestFinished(() => void child.kill());
  return child;
}

function busctl(...args: string[]): number | null {
  return spawnSync('busctl', ['--user', ...args]).status;
}
