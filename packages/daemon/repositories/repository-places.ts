import { existsSync, lstatSync, readdirSync, readlinkSync, realpathSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { isInside, realPath } from '#engine/storage/is-inside.ts';
import { orNothing } from '#engine/storage/or-nothing.ts';
import { readPlainFile } from '#engine/storage/read-plain-file.ts';
import { GitFailure } from './git-failure.ts';

/** Where git looks for what a repository consists of, and where that really is. */
export type Places = Readonly<Record<string, string>>;

export function placesOf(folder: string, gitFolder: string): Places {
  const places: Record<string, string> = { [folder]: realpathSync(folder) };
  for (const [name, real] of partsOf(gitFolder)) {
    const known = Object.entries(places).flat();
    if (![name, real].every((path) => known.some((place) => isInside(path, place)))) places[name] = real;
  }
  return places;
}

/**
 * Whoever works in a code folder can have its repository lead to another client's, which the owner may read. That can
 * also happen right after this look, which only a sandbox holds up.
 */
export function assertWithin(places: Places, gitFolder: string): void {
  const known = Object.values(places);
  for (const [, real] of partsOf(gitFolder)) {
    if (!known.some((place) => isInside(real, place))) throw new GitFailure('repository_led_away');
  }
}

/** What git is shown of a repository. Objects come last: in their folder, not everything is looked at. */
const PARTS = ['packed-refs', 'refs', 'reftable', 'shallow', 'objects'];
/** Whoever links to a single object there has to know its hash, and so what it holds. */
const SINGLE_OBJECTS = /^[\da-f]{2}$/;
const LONGEST_LIST = 65_536;
/** The service answers nobody while it looks at them. */
const MOST_FOLDERS = 2_000;

/**
 * The folders of a repository, and wherever links and borrowed objects lead, each by the name that git finds there. They
 * come one by one, so that nobody looks through a whole drive that a link leads to before it is turned down.
 */
function* partsOf(gitFolder: string): Generator<[name: string, real: string]> {
  const seen = new Set<string>();
  function* look(path: string, hasObjects = false): ReturnType<typeof partsOf> {
    // An agent can be at work there, and take away what was just listed.
    const [name, real] = orNothing(() => whereTo(path));
    if (!name || !real || seen.has(name)) return;
    seen.add(name);
    yield [name, real];
    const found = lstatSync(real, { throwIfNoEntry: false });
    // Git would wait for good for what a named pipe has to say.
    const isOdd = found && !found.isFile() && !found.isDirectory();
    if (isOdd || seen.size > MOST_FOLDERS) throw new GitFailure('repository_odd');
    if (!found?.isDirectory()) return;
    for (const entry of orNothing(() => readdirSync(real, { withFileTypes: true }))) {
      const inside = join(real, entry.name);
      // On Windows, all that OneDrive keeps is listed as a link.
      const kind = entry.isSymbolicLink() ? lstatSync(inside, { throwIfNoEntry: false }) : entry;
      const isLeftOut =
        kind?.isFile() || (hasObjects && kind?.isDirectory() && SINGLE_OBJECTS.test(entry.name));
      if (!isLeftOut) yield* look(inside);
    }
    for (const lender of lendersIn(join(real, 'info/alternates'))) yield* look(resolve(real, lender), true);
  }
  yield [gitFolder, realPath(gitFolder)];
  for (const part of PARTS) yield* look(join(gitFolder, part), part === 'objects');
}

/** The next name on the way, and its end. */
function whereTo(path: string): [name: string, real: string] {
  const name = lstatSync(path).isSymbolicLink() ? resolve(dirname(path), readlinkSync(path)) : path;
  return [name, realpathSync(name)];
}

/** Git also reads names in quotes, which nothing writes there. */
function lendersIn(list: string): string[] {
  if (!existsSync(list)) return [];
  const lines = readPlainFile(list, LONGEST_LIST)?.split('\n');
  if (!lines || lines.some((line) => line.startsWith('"'))) throw new GitFailure('repository_led_away');
  return lines.filter((line) => line !== '' && !line.startsWith('#'));
}
