import type { ErrorBody, ErrorDetails } from '#shared/errors/app-error.ts';
import { keyToWords, upperFirst } from '#shared/key-to-words.ts';
import { isOfflineFailure, OFFLINE_ACTION_FAILED } from './connection.ts';

/** A call that failed, with a sentence that can be shown as it is. */
export class BridgeError extends Error {
  override readonly name = 'BridgeError';
  readonly code: string;
  readonly call: string;
  /** A step that the person can take. */
  declare readonly next?: string;
  declare readonly details?: ErrorDetails;
  /** The service is away. The window says so once, so screens needn't. */
  readonly offline: boolean;
  /** The service is from before an update, and doesn't know the call yet. */
  readonly isUnknownCall: boolean;

  constructor(call: string, { code, message, next, details }: ErrorBody) {
    const offline = isOfflineFailure(code, details);
    super(offline ? OFFLINE_ACTION_FAILED : withoutNames(call, message));
    this.code = code;
    this.call = call;
    if (next) this.next = next;
    if (details) this.details = details;
    this.offline = offline;
    this.isUnknownCall = code === 'unknown_call' || /unknown (method|call)/i.test(message);
  }
}

/**
 * Nobody knows the names of calls and fields. A limit that explains itself in a sentence needs none; before anything
 * else the field stands in words.
 */
function withoutNames(call: string, message: string): string {
  if (!message.startsWith(`${call}: `)) return message;
  const problems = message.slice(call.length + 2).split(/; (?=[\w.]+: )/);
  // Each entry of a list can have the same one.
  return [...new Set(problems.map(problemInWords))].join(' ');
}

function problemInWords(problem: string): string {
  const [, path, what] = /^([\w.]+): (.*)$/s.exec(problem) ?? [];
  if (path === undefined || what === undefined) return problem;
  if (/^[A-Z].*\.$/s.test(what)) return what;
  const field = path.split('.').findLast((name) => !/^\d+$/.test(name)) ?? path;
  const words = keyToWords(field.replace(/(?<=[a-z])[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`));
  return `${upperFirst(words)}: ${what}.`;
}
