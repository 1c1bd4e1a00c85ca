import { AppError } from './app-error.ts';
import { withoutUserPaths } from './user-paths.ts';

const FULL = 'The drive holding the workspace is full. Free up disk space and try again.';
const DENIED = 'Permission denied while accessing a workspace file. Check folder permissions and try again.';
const STOPPED = 'The request timed out before finishing. Try again in a moment.';

const SENTENCES = new Map([
  ['ENOSPC', FULL],
  ['EDQUOT', FULL],
  ['EACCES', DENIED],
  ['EPERM', DENIED],
  ['EROFS', DENIED],
  ['EBUSY', 'A workspace file is busy with another operation. Wait a moment and try again.'],
  ['ENOTFOUND', 'Could not resolve the remote hostname. Check your internet connection or domain spelling.'],
  ['ETIMEDOUT', STOPPED],
  ['ABORT_ERR', STOPPED],
]);

/** One plain sentence for anything thrown, for places that can show only a sentence. */
export function describeOsError(err: unknown): string {
  if (err instanceof AppError) return withoutUserPaths(err.message);
  const code = (err as { code?: unknown } | null | undefined)?.code;
  const sentence = typeof code === 'string' ? SENTENCES.get(code) : undefined;
  return sentence ?? withoutUserPaths(err instanceof Error ? err.message : String(err));
}
