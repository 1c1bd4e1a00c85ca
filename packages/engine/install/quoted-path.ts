import { shellPath, windowsPath } from '#shared/shell-path.ts';

/** As a terminal reads it: a path can hold blanks. */
export function quotedPath(path: string): string {
  return process.platform === 'win32' ? windowsPath(path) : shellPath(path);
}
