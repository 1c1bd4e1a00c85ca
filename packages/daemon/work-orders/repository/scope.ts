import { posix } from 'node:path';
import type { SubmittedFile } from './submitted-change.ts';

const SUBMODULE = '160000';

/**
 * The changed files that an order doesn't allow. Without patterns it allows the whole repository. A link counts as what
 * it leads to as well, and nobody can see which files of another repository a submodule changes.
 */
export function outsideScope(
  globs: readonly string[] | null,
  files: readonly Pick<SubmittedFile, 'path' | 'mode' | 'linksTo'>[],
): string[] {
  const patterns = globs?.map(patternOf);
  const isInside = (path: string) =>
    !/^\.\.(?:\/|$)/.test(path) && (!patterns || patterns.some((pattern) => matches(pattern, path)));
  return files
    .filter(({ path, mode, linksTo }) => {
      if ((patterns && mode === SUBMODULE) || !isInside(path)) return true;
      if (linksTo === null) return false;
      return !isPlain(linksTo) || !isInside(posix.join(posix.dirname(path), linksTo));
    })
    .map(({ path }) => path);
}

/**
 * Whether a link's own words tell where it leads. What stands before a ".." can be a link itself, from which that goes up
 * elsewhere, and Windows has paths of its own.
 */
function isPlain(linksTo: string): boolean {
  const parts = linksTo.split('/');
  const upTo = parts.slice(0, parts.lastIndexOf('..') + 1);
  return !/^\/|^[a-z]:|\\/i.test(linksTo) && upTo.every((part) => ['', '.', '..'].includes(part));
}

/** A character or a wildcard. An empty one begins wildcard folders, which there may be none of. */
type Step = string;

interface Pattern {
  steps: readonly Step[];
  /** Whether it stands for all that is in it as well. */
  isFolder: boolean;
}

/**
 * "*" matches within one folder and "**" any number of folders. Everything else stands for itself: sites have files
 * such as "[slug].astro", in which other tools see patterns. A folder stands for all that is in it. On Windows people write
 * paths with backslashes.
 */
function patternOf(glob: string): Pattern {
  const fromRoot = glob.trim().replaceAll('\\', '/').replace(/^\/+/, '');
  const path = posix.normalize(fromRoot).replace(/^\.\/?$/, '**');
  const parts = path.replace(/\/+$/, '').split(/(\*\*\/|\*{2,}|\*)/);
  return {
    steps: parts.flatMap((part): Step[] => {
      if (part === '**/') return ['', part];
      if (part.startsWith('*')) return [part.slice(0, 2)];
      return [...part.normalize()];
    }),
    isFolder: path.endsWith('/') || !posix.basename(path).includes('*'),
  };
}

/**
 * Goes over the path once, with every place in the pattern that it may have come to. A regular expression would try them
 * one after another, and the agent that chose the path could have made that take years.
 */
function matches({ steps, isFolder }: Pattern, path: string): boolean {
  const reach = (places: Set<number>, place: number): Set<number> => {
    if (places.has(place)) return places;
    places.add(place);
    if (steps[place] === '') reach(places, place + 2);
    return ['', '*', '**'].includes(steps[place]!) ? reach(places, place + 1) : places;
  };
  let places = reach(new Set(), 0);
  for (const character of path.normalize()) {
    if (isFolder && character === '/' && places.has(steps.length)) return true;
    const next = new Set<number>();
    for (const place of places) {
      const step = steps[place];
      const stays = step === '**' || step === '**/' || (step === '*' && character !== '/');
      if (stays) reach(next, place);
      if (step === '**/' ? character === '/' : !stays && step === character) reach(next, place + 1);
    }
    places = next;
  }
  return places.has(steps.length);
}
