import { AppError } from '#shared/errors/app-error.ts';
import { readSecret } from './read-secret.ts';

/** Typed without being shown, or piped in with a line's end, which is no part of it. */
export async function readPassphrase(name = 'Backup passphrase'): Promise<string> {
  return (await readSecret(name)).replace(/\r?\n$/, '');
}

/** A slip in one that nobody sees would make a backup that nobody can open. Whoever pipes it in may give it twice too. */
export async function readNewPassphrase(): Promise<string> {
  const first = await readPassphrase('New backup passphrase');
  const given = process.stdin.isTTY ? [first, await readPassphrase('The same again')] : first.split(/\r?\n/);
  const [passphrase = '', ...others] = new Set(given);
  if (others.length === 0) return passphrase;
  throw new AppError('invalid_input', 'The two passphrases differ. Nothing was done.');
}
