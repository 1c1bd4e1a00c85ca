import { AppError } from '#shared/errors/app-error.ts';
import { readSecret } from './read-secret.ts';

/**
 * Opens a backup with its passphrase, which may be piped in twice, in two lines, as when the backup was made. Earlier
 * versions took both lines together for the passphrase, so that is tried first.
 */
export async function openWithPassphrase<Opened>(
  open: (passphrase: string) => Promise<Opened>,
): Promise<Opened> {
  const given = await readPassphrase('Backup passphrase');
  const [line = ''] = given.split(/\r?\n/, 1);
  return line === given ? open(given) : open(given).catch(() => open(line));
}

/** A slip in one that nobody sees would make a backup that nobody can open. Whoever pipes it in may give it twice too. */
export async function readNewPassphrase(): Promise<string> {
  const first = await readPassphrase('New backup passphrase');
  const given = process.stdin.isTTY ? [first, await readPassphrase('The same again')] : first.split(/\r?\n/);
  const [passphrase = '', ...others] = new Set(given);
  if (others.length === 0) return passphrase;
  throw new AppError('invalid_input', 'The two passphrases differ. Nothing was done.');
}

/** Typed without being shown, or piped in with a line's end, which is no part of it. */
async function readPassphrase(name: string): Promise<string> {
  return (await readSecret(name)).replace(/\r?\n$/, '');
}
