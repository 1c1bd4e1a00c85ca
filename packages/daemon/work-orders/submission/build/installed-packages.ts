import { constants, existsSync, lstatSync, readdirSync, realpathSync } from 'node:fs';
import { basename, join, posix } from 'node:path';
import { readPlainFile } from '#engine/storage/read-plain-file.ts';
import { parseJson } from '#shared/parse-json.ts';

/** The packages that the repository has installed, which a fresh copy of its files lacks. */
export const PACKAGES = 'node_modules';

/** Whether a file belongs to packages, also where the system takes capital letters for small ones. */
export function isPackage(path: string): boolean {
  return path.toLowerCase().split(/[/\\]/).includes(PACKAGES);
}

interface Manifest {
  dependencies?: Record<string, string>;
  devDependencies?: Record<string, string>;
}

interface NpmLock {
  packages?: Record<
    string,
    {
      version?: string;
      optional?: boolean;
      devOptional?: boolean;
      /** So npm marks what only another kind of computer needs. */
      extraneous?: boolean;
      link?: boolean;
    }
  >;
}

export const PACKAGES_ELSEWHERE =
  "The repository's node_modules is a link to a folder of another name, or a drive of its own, which builds can't use. Install the packages in the code folder itself.";
const PLUG_AND_PLAY =
  "Yarn keeps the repository's packages in archives (Plug'n'Play), which builds can't use. With `nodeLinker: node-modules` in .yarnrc.yml it installs them as files.";

/** A file of the site that is built; null when it has none at that path. */
export type ReadBuilt = (path: string) => Promise<string | null>;

/** Lock files of other programs than npm, which don't say what is installed. */
const OTHER_LOCKS = ['pnpm-lock.yaml', 'yarn.lock', 'bun.lock'];
/** Those of large sites have several megabytes. */
const MOST_BYTES = 64 * 1024 * 1024;

/**
 * Why the packages that the repository has installed don't serve for the files to build; null when they do. The site's
 * folder comes first, then those around it, where the packages of several sites may be.
 */
export async function packagesMissing(
  repository: string,
  folders: readonly string[],
  read: ReadBuilt,
): Promise<string | null> {
  const manifest = parseJson(
    (await read(posix.join(folders[0]!, 'package.json'))) ?? 'null',
  ) as Manifest | null;
  const needed = Object.keys({ ...manifest?.dependencies, ...manifest?.devDependencies });
  if (needed.length === 0) return null;
  const installed = folders
    .map((folder) => packagesOf(join(repository, folder)))
    .filter((packages) => packages !== null);
  const present = new Set(installed.flatMap(namesIn));
  const missing = needed.filter((name) => !present.has(name));
  const places = folders.map((folder) => join(repository, folder));
  if (missing.length > 0 && places.some((place) => hasEntry(place, '.pnp.cjs'))) return PLUG_AND_PLAY;
  if (installed.length === 0) {
    return places.some((place) => hasEntry(place, PACKAGES))
      ? PACKAGES_ELSEWHERE
      : "The repository's packages are not installed.";
  }
  if (missing.length > 0) return `The repository lacks packages that the change needs: ${listed(missing)}.`;
  for (const folder of folders) {
    const outdated = npmOutdated(
      readLock(join(repository, folder, PACKAGES, '.package-lock.json')),
      await read(posix.join(folder, 'package-lock.json')),
    );
    if (outdated.length > 0) {
      return `The repository has other versions installed than the change needs: ${listed(outdated)}.`;
    }
    for (const lock of OTHER_LOCKS) {
      const own = readLock(join(repository, folder, lock));
      if (withPlainLines(await read(posix.join(folder, lock))) !== withPlainLines(own)) {
        return `The change needs other packages than the repository's ${lock} names.`;
      }
    }
  }
  return null;
}

/** The change says which packages it needs: a path in place of a name, or a link, would tell whether a private file exists. */
function namesIn(packages: string): string[] {
  return readdirSync(packages, { withFileTypes: true }).flatMap((entry) => {
    if (!entry.name.startsWith('@') || !entry.isDirectory()) return entry.name;
    return readdirSync(join(packages, entry.name)).map((name) => `${entry.name}/${name}`);
  });
}

/** Null when there is no such file. In its place an agent may have left a link to a private file. */
function readLock(path: string): string | null {
  if (!lstatSync(path, { throwIfNoEntry: false })?.isFile()) return null;
  return readPlainFile(path, MOST_BYTES, constants.O_NOFOLLOW);
}

/** On Windows, Git writes files with other line ends than it keeps. */
function withPlainLines(text: string | null): string | undefined {
  return text?.replaceAll('\r\n', '\n');
}

/** The packages that npm would have to install anew, by its own notes of what is installed. */
function npmOutdated(installed: string | null, built: string | null): string[] {
  const present = (parseJson(installed ?? 'null') as NpmLock | null)?.packages;
  const wanted = (parseJson(built ?? 'null') as NpmLock | null)?.packages;
  if (!wanted || !present) return [];
  return Object.entries(wanted)
    .filter(([path, { version, optional, devOptional, extraneous, link }]) => {
      if (!path.startsWith(`${PACKAGES}/`) || !version || link) return false;
      const found = present[path]?.version;
      // What is optional may be for another kind of computer.
      return found === undefined ? !optional && !devOptional && !extraneous : found !== version;
    })
    .map(([path]) => path.slice(PACKAGES.length + 1));
}

/** Also the folder that iCloud leaves alone on a Mac, to which a link leads. */
export function holdsPackages(folder: string): boolean {
  return [PACKAGES, `${PACKAGES}.nosync`].includes(basename(folder));
}

/** Where the packages of a folder really are. A link could lead to anything else. */
export function packagesOf(folder: string): string | null {
  const packages = join(folder, PACKAGES);
  const real = existsSync(packages) ? realpathSync(packages) : '';
  return holdsPackages(real) ? real : null;
}

/** Whatever it is, and wherever a link leads: an agent could learn from it which files the owner has. */
export function hasEntry(folder: string, name: string): boolean {
  try {
    return readdirSync(folder).includes(name);
  } catch {
    return false;
  }
}

function listed(names: string[]): string {
  return names.slice(0, 5).join(', ') + (names.length > 5 ? ` and ${names.length - 5} more` : '');
}
