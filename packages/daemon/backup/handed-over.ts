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

/** The passphrase, once. */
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

/** A full answer lists every file of a backup. Only who waits for the job gets it; the stored result has the counts. */
const answers = new Map<string, object>();
const MOST_ANSWERS = 5;
/** More would not fit into one message. */
const MOST_FILES = 20_000;

export function keepAnswer(jobId: string, manifest: { files: unknown[] } | null, answer: object): void {
  if (manifest && manifest.files.length > MOST_FILES) return;
  answers.set(jobId, answer);
  if (answers.size > MOST_ANSWERS) answers.delete(answers.keys().next().value!);
}

export function takeAnswer(jobId: string): object | null {
  const answer = answers.get(jobId) ?? null;
  answers.delete(jobId);
  return answer;
}
