import { CLI_NAME } from '../brand.ts';
import { AppError } from './app-error.ts';
import { fromSqlite, isSqliteError } from './database-error.ts';
import { cleanDetails, findRawErrorText, hasRawErrorText } from './raw-error-text.ts';
import { fromNode } from './system-error.ts';
import { withoutUserPaths } from './user-paths.ts';

const NEXT = `Try again. If it keeps happening, run \`${CLI_NAME} doctor\``;

/** Anything thrown as an error that a person can read. Every boundary sends what it catches through here. */
export function toPlainAppError(err: unknown): AppError {
  if (err instanceof AppError) return withoutRawText(err);
  // The system's errors first: a path in their message can look like a database's words.
  return fromNode(err) ?? (isSqliteError(err) ? fromSqlite(err) : unexpected(err));
}

/** One plain sentence for anything thrown, for summaries and logs that a person reads. */
export function plainErrorMessage(err: unknown): string {
  return toPlainAppError(err).message;
}

/** The first line of a message when a person can read it, else the fallback. */
export function plainMessage(message: string, fallback: string): string {
  const line = withoutUserPaths(message).split('\n', 1)[0]!.trim();
  return line === '' || hasRawErrorText(line) ? fallback : line;
}

function unexpected(err: unknown): AppError {
  const text = err instanceof Error ? err.message : typeof err === 'string' ? err : '';
  const message = plainMessage(text, 'Something went wrong inside the daemon.');
  return new AppError('internal', message, {}, `${NEXT} or \`${CLI_NAME} logs\`.`);
}

/** The error itself when nothing in it is raw; else one of the same code with every raw text replaced. */
function withoutRawText(err: AppError): AppError {
  const { code, message, details, next } = err;
  const rawMessage = hasRawErrorText(message);
  const rawNext = next !== undefined && hasRawErrorText(next);
  if (!rawMessage && !rawNext && findRawErrorText(details).length === 0) return err;

  const cause = isSqliteError({ message }) ? fromSqlite({ message }) : null;
  const plain = cause?.message ?? plainMessage(message, 'Something went wrong while doing that.');
  const replacesNext = rawNext || (rawMessage && !next);
  return new AppError(
    code,
    rawMessage ? plain : message,
    cleanDetails(details),
    replacesNext ? (cause?.next ?? `${NEXT}.`) : next,
  );
}
