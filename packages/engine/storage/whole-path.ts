import { isAbsolute, resolve } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';

/** Any other would start from wherever this program happened to be started. */
export function wholePath(path: string, field: string): string {
  if (isAbsolute(path.trim())) return resolve(path.trim());
  throw new AppError('invalid_input', 'Give the whole path, from the top folder on.', { field });
}
