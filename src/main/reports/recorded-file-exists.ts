import { statSync } from 'node:fs';
import { isAbsolute } from 'node:path';

/** Null when nothing can be said: without a full path. */
export function recordedFileExists(path: string): boolean | null {
  if (!isAbsolute(path)) return null;
  try {
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
