import { AppError } from './app-error.ts';

interface SystemFailure {
  code: string;
  message: string;
  /** Used when the error says which file or folder it concerns. */
  withName?: string;
  next: string;
}

const PERMISSIONS = 'Check the folder permissions and try again.';
const SPACE = 'Free up disk space and try again.';
const SOON = 'Try again in a moment.';

/** The operating system's errors in plain words, by the name they carry. */
const NODE_CODES = new Map<string, SystemFailure>(
  Object.entries({
    ENOENT: {
      code: 'not_found',
      message: 'A file or folder it needs was not found.',
      withName: 'A file or folder it needs was not found ({name}).',
      next: 'Check the path and try again.',
    },
    EACCES: {
      code: 'storage_unavailable',
      message: 'Permission denied while reading or writing a file.',
      withName: 'Permission denied for {name}.',
      next: PERMISSIONS,
    },
    EPERM: {
      code: 'storage_unavailable',
      message: 'The system did not allow a file change.',
      withName: 'The system did not allow the change to {name}.',
      next: PERMISSIONS,
    },
    EROFS: {
      code: 'storage_unavailable',
      message: 'The drive is read-only.',
      next: 'Use a folder on a drive that can be written to.',
    },
    ENOSPC: { code: 'storage_unavailable', message: 'The drive is full.', next: SPACE },
    EDQUOT: { code: 'storage_unavailable', message: 'The disk quota is used up.', next: SPACE },
    EBUSY: {
      code: 'busy',
      message: 'A file is busy with another operation.',
      withName: '{name} is busy with another operation.',
      next: SOON,
    },
    EEXIST: {
      code: 'conflict',
      message: 'That file or folder already exists.',
      withName: '{name} already exists.',
      next: 'Choose a different name or remove the existing one first.',
    },
    ENOTDIR: {
      code: 'invalid_input',
      message: 'A path that should be a folder is a file.',
      withName: '{name} is not a folder.',
      next: 'Choose a folder.',
    },
    EISDIR: {
      code: 'invalid_input',
      message: 'A path that should be a file is a folder.',
      withName: '{name} is a folder, not a file.',
      next: 'Choose a file.',
    },
    ELOOP: {
      code: 'invalid_input',
      message: 'A link stands where a file or folder should be.',
      withName: '{name} is a link that is not followed.',
      next: 'Put the file or folder itself in its place.',
    },
    EMFILE: { code: 'busy', message: 'Too many files are open at once.', next: SOON },
    ENOTFOUND: {
      code: 'provider_unavailable',
      message: 'The host name could not be looked up.',
      next: 'Check the internet connection and the address.',
    },
    EAI_AGAIN: {
      code: 'provider_unavailable',
      message: 'The host name could not be looked up just now.',
      next: 'Check the internet connection and try again.',
    },
    ECONNREFUSED: {
      code: 'provider_unavailable',
      message: 'The other end refused the connection.',
      next: 'Check that the service is running and try again.',
    },
    ECONNRESET: { code: 'provider_unavailable', message: 'The connection was cut off.', next: SOON },
    EPIPE: {
      code: 'provider_unavailable',
      message: 'The connection closed before the answer was sent.',
      next: SOON,
    },
    ETIMEDOUT: { code: 'timeout', message: 'The request timed out before finishing.', next: SOON },
    ABORT_ERR: { code: 'timeout', message: 'The request was stopped before it finished.', next: SOON },
  }),
);

/** macOS keeps programs out of Documents, Desktop and Downloads, whatever the folders' own permissions. */
const MAC_PRIVACY = 'On a Mac, also look in System Settings › Privacy & Security.';

/** An operating-system error in plain words, or null for anything else. */
export function fromNode(err: unknown): AppError | null {
  const { code, path } = (err ?? {}) as { code?: unknown; path?: unknown };
  const failure = typeof code === 'string' ? NODE_CODES.get(code) : undefined;
  if (!failure) return null;
  const name = baseName(path);
  const message = name && failure.withName ? failure.withName.replace('{name}', () => name) : failure.message;
  const isMacRefusal = code === 'EPERM' && process.platform === 'darwin';
  const next = isMacRefusal ? `${failure.next} ${MAC_PRIVACY}` : failure.next;
  return new AppError(failure.code, message, {}, next);
}

/** The last piece of a path of either kind of slash, or null. */
export function baseName(path: unknown): string | null {
  if (typeof path !== 'string') return null;
  return path.split(/[\\/]+/).findLast((piece) => piece !== '') ?? null;
}
