import { posix, win32 } from 'node:path';
import { userHome } from '#shared/errors/user-paths.ts';

/**
 * A local path as an agent may see it: from the home folder on, or only its last part. A relative path says nothing
 * of this computer and stays as it is.
 */
export function shownPath(path: string, home: string = userHome()): string {
  // Either system's paths: a workspace restored from another computer keeps those it was given there.
  const paths = [posix, win32].find((style) => style.isAbsolute(path));
  if (!paths) return path;
  const fromHome = paths.relative(home, path);
  const isInside = !fromHome.startsWith('..') && !paths.isAbsolute(fromHome);
  // A container's home can be the root, which holds every path.
  const isHome = paths.isAbsolute(home) && home !== paths.parse(home).root;
  return isHome && isInside ? paths.join('~', fromHome) : paths.basename(path);
}
