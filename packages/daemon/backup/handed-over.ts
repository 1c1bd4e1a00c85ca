import { AppError } from '#shared/errors/app-error.ts';
import { uuidv7 } from '#shared/uuidv7.ts';

/**
 * Passphrases on their way to the jobs that need them, by an id of their own. A job's payload is stored, and travels in
 * the next backup.
 */
const passphrases = new Map<string, string>();

export function handOver(passphrase: string): string {
  const id = uuidv7();
  passphrases.set(id, passphrase);
  return id;
}

/** The passphrase that was handed over under this id. It can be taken only once. */
export function takeOver(id: string): string {
  const passphrase = passphrases.get(id);
  passphrases.delete(id);
  if (passphrase !== undefined) return passphrase;
  throw new AppError(
    'conflict',
    'The passphrase was forgotten when the service ended.',
    {},
    'Start it again and type the passphrase once more.',
  );
}
