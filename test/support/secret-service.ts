import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Whether this computer has what a Secret Service of a test's own takes. */
export const HAS_SECRET_SERVICE = ['dbus-daemon', 'gnome-keyring-daemon', 'busctl'].every(
  (tool) => spawnSync(tool, ['--version']).status === 0,
);

const NAME = 'org.freedesktop.secrets';
const PATH = '/org/freedesktop/secrets';

export interface SecretService {
  lock(): void;
  /** From now on the keyring answers nothing, until it is started again. */
  hang(): void;
  /** Ends the keyring and starts it again, unlocked and with what it had saved. */
  restart(): Promise<void>;
  stop(): void;
}

/** A session bus with an unlocked, empty keyring on it, for this whole process. */
export async function startSecretService(): Promise<SecretService> {
  const folder = mkdtempSync(join(tmpdir(), 'dml-'));
  const address = `unix:path=${folder}/bus`;
  process.env.DBUS_SESSION_BUS_ADDRESS = address;
  const bus = run(folder, 'dbus-daemon', '--session', '--nofork', '--print-address', `--address=${address}`);
  await once(bus.stdout, 'data');
  let keyring = await startKeyring(folder);
  return {
    lock() {
      const login = `${PATH}/collection/login`;
      busctl('call', NAME, PATH, 'org.freedesktop.Secret.Service', 'Lock', 'ao', '1', login);
    },
    hang: () => keyring.kill('SIGSTOP'),
    async restart() {
      keyring.kill('SIGKILL');
      await once(keyring, 'exit');
      keyring = await startKeyring(folder);
    },
    stop() {
      keyring.kill();
      bus.kill();
      rmSync(folder, { recursive: true });
    },
  };
}

async function startKeyring(folder: string) {
  const keyring = run(folder, 'gnome-keyring-daemon', '--foreground', '--unlock', '--components=secrets');
  keyring.stdin.end('password');
  while (busctl('status', NAME) !== 0) await new Promise((resolve) => setTimeout(resolve, 20));
  return keyring;
}

function run(folder: string, program: string, ...args: string[]) {
  const env = { ...process.env, HOME: folder, XDG_RUNTIME_DIR: folder };
  return spawn(program, args, { env, stdio: ['pipe', 'pipe', 'ignore'] });
}

function busctl(...args: string[]): number | null {
  return spawnSync('busctl', ['--user', ...args]).status;
}
