import { spawnSync } from 'node:child_process';
import type { KeyringProblem } from './keyring-refusal.ts';

const SERVICE = 'org.freedesktop.secrets';
const ROOT = '/org/freedesktop/secrets';

/**
 * Why the Secret Service can't be used now, or null. Asked for beforehand, because reading from a locked keyring
 * raises a prompt on the owner's desktop and waits for it, or finds nothing and looks like a secret never saved.
 */
export function secretServiceProblem(): KeyringProblem | null {
  const alias = busctl('call', SERVICE, ROOT, 'org.freedesktop.Secret.Service', 'ReadAlias', 's', 'default');
  // Without the tool, the keyring's own answer has to do.
  if (alias.missingTool) return null;
  if (alias.failed) return alias.failed;
  const keyring = /^o "(.+)"/.exec(alias.answer)?.[1];
  if (keyring === undefined || keyring === '/') return 'no_default_keyring';
  const locked = busctl('get-property', SERVICE, keyring, 'org.freedesktop.Secret.Collection', 'Locked');
  return locked.failed ?? (locked.answer.startsWith('b true') ? 'locked' : null);
}

/** The running keyring's own name on the session bus, which none after it has. Null without the tool that tells. */
export function keyringOnBus(): string | null {
  const bus = 'org.freedesktop.DBus';
  return busctl('call', bus, '/org/freedesktop/DBus', bus, 'GetNameOwner', 's', SERVICE).answer || null;
}

function busctl(...args: string[]) {
  const { status, stdout, error } = spawnSync('busctl', ['--user', ...args], {
    encoding: 'utf8',
    timeout: 5_000,
  });
  const code = (error as NodeJS.ErrnoException | undefined)?.code;
  const failed: KeyringProblem | null =
    code === 'ETIMEDOUT' ? 'no_answer' : status === 0 ? null : 'no_service';
  return { answer: stdout, failed, missingTool: code === 'ENOENT' || code === 'EACCES' };
}
