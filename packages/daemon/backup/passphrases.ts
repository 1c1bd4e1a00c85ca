import { AppError } from '#shared/errors/app-error.ts';
import { uuidv7 } from '#shared/uuidv7.ts';

const MIN_LENGTH = 8;

export function newPassphrase(passphrase: string): string {
  if (passphrase.length >= MIN_LENGTH) return passphrase;
  throw new AppError('invalid_input', `A passphrase has at least ${MIN_LENGTH} characters.`, {
    field: 'passphrase',
  });
}

/** On their way to the jobs that need them, by an id: a job's payload is stored, and travels in the next backup. */
const handedOver = new Map<string, string>();

export function handOver(passphrase: string): string {
  const id = uuidv7();
  handedOver.set(id, passphrase);
  return id;
}

/** The passphrase that was handed over under this id. It can be taken only once. */
export function takeOver(id: string): string {
  const passphrase = handedOver.get(id);
  handedOver.delete(id);
  if (passphrase !== undefined) return passphrase;
  throw new AppError(
    'conflict',
    'The passphrase was forgotten when the service ended.',
    {},
    'Start it again and type the passphrase once more.',
  );
}
