import { posix } from 'node:path';
import type { ChangedFile } from './submitted-change.ts';

const SUBMODULE = '160000';

/**
 * The changed files that an order doesn't allow. Without patterns it allows the whole repository. A link counts as what
 * it leads to as well, and nobody can see which files of another repository a submodule changes.
 */
export function outsideScope(
  globs: readonly string[] | null,
  files: readonly Pick<ChangedFile, 'path' | 'mode' | 'linksTo'>[],
): string[] {
  const patterns = globs?.map(patternOf);
  const isInside = (path: string) =>
    !/^\.\.(?:\/|$)/.test(path) && (!patterns || patterns.some((pattern) => pattern.test(path)));
  return files
    .filter(({ path, mode, linksTo }) => {
      if ((patterns && mode === SUBMODULE) || !isInside(path)) return true;
      if (linksTo === null) return false;
      return posix.isAbsolute(linksTo) || !isInside(posix.join(posix.dirname(path), linksTo));
    })
    .map(({ path }) => path);
}

/**
 * "*" matches within one folder and "**" any number of folders. Everything else stands for itself: sites have files
 * such as "[slug].astro", in which other tools see patterns. A folder stands for all that is in it.
 */
function patternOf(glob: string): RegExp {
  const path = glob.trim().replace(/^(?:\.?\/)+/, '') || '**';
  const isFolder = path.endsWith('/') || !posix.basename(path).includes('*');
  const pattern = path
    .replace(/\/+$/, '')
    // One after another they mean the same as one, and take far longer to rule out.
    .replace(/(?:\*\*\/)+/g, '**/')
    .split(/(\*\*\/|\*{2,}|\*)/)
    .map((part) => WILDCARDS[part] ?? (part.startsWith('**') ? '.*' : RegExp.escape(part)))
    .join('');
  return new RegExp(`^${pattern}${isFolder ? '(?:/.*)?' : ''}$`, 's');
}

const WILDCARDS: Readonly<Record<string, string>> = { '**/': '(?:.*/)?', '*': '[^/]*' };
