import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { JobPause } from '../jobs/job.ts';
import { reasonInWords } from './reason-in-words.ts';

/** Something that could not be read. */
export interface Missing {
  /**
   * What programs go by. Where an entry of the Inbox tells more of it, the reason is what that entry's key goes on with
   * after "finding:" and the site.
   */
  reason: string;
  /** For people: why, and what they can do about it. It may be worded differently at any time. */
  text: string;
}

export function missingFor(error: unknown): Missing {
  const { code, message, next, details } = toPlainAppError(error);
  const more = error instanceof JobPause ? 'The rest is collected later, by itself.' : next;
  return { reason: reasonOf(code, details), text: more ? `${message} ${more}` : message };
}

/** What is stored of it. Before reasons had names, there were only the sentences. */
export function readMissing(stored: unknown): Missing[] {
  if (!Array.isArray(stored)) return [];
  return stored.map((each: Missing | string) =>
    typeof each === 'string' ? { reason: reasonInWords(each), text: each } : each,
  );
}

function reasonOf(code: string, { field, reason }: Record<string, unknown>): string {
  if (typeof field === 'string') return `site_settings:${field}`;
  return typeof reason === 'string' ? reason : code;
}
