import { withoutUserPaths } from './user-paths.ts';

export type ErrorDetails = Record<string, unknown>;

export interface ErrorBody {
  code: string;
  message: string;
  details?: ErrorDetails;
  next?: string;
}

export interface FailureEnvelope {
  ok: false;
  error: ErrorBody;
}

/** The one error that crosses every boundary: a code for programs, a sentence and a next step for people. */
export class AppError extends Error {
  override readonly name: string = 'AppError';
  readonly code: string;
  readonly details: ErrorDetails;
  declare readonly next?: string;

  constructor(code: string, message: string, details: ErrorDetails = {}, next?: string) {
    super(message);
    this.code = code;
    this.details = details;
    if (next !== undefined) this.next = next;
  }

  toEnvelope(): FailureEnvelope {
    const error: ErrorBody = { code: this.code, message: withoutUserPaths(this.message) };
    if (Object.keys(this.details).length > 0) error.details = this.details;
    if (this.next) error.next = this.next;
    return { ok: false, error };
  }

  /** The error a failure envelope was made from, as far as it travelled. */
  static fromBody(body: ErrorBody): AppError {
    return new AppError(body.code, body.message, body.details, body.next);
  }
}

export class SpendCapError extends AppError {
  override readonly name: string = 'SpendCapError';

  constructor(
    message: string,
    details: ErrorDetails = {},
    next = 'Run with dryRun: true to inspect estimated cost or raise the configured spend cap.',
  ) {
    super('spend_cap', message, details, next);
  }
}
