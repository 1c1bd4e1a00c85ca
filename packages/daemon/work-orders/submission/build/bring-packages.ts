import { constants, mkdirSync, readlinkSync, symlinkSync } from 'node:fs';
import { copyFile, link, readdir } from 'node:fs/promises';
import { dirname, isAbsolute, join, relative } from 'node:path';
import { isInside } from '#engine/storage/is-inside.ts';
import { CannotBuild } from './cannot-build.ts';
import { holdsPackages, PACKAGES, packagesOf } from './installed-packages.ts';
import { makeFolder } from './replace-file.ts';

export interface PackagePlace {
  /** The files that are built. */
  tree: string;
  repository: string;
  /** The folders of the repository that may have packages. */
  folders: readonly string[];
}

export const PACKAGES_CHANGE =
  "The repository's packages changed while the build began. Submit the work again once they are installed.";

/** Brings a file or a folder of the repository's packages to its place in the tree. */
type Bring = (source: string, target: string, isFolder: boolean) => unknown;

/** Where programs keep what they made themselves, so it belongs to each copy. */
const CACHES = new Set(['.cache', '.vite', '.vite-temp', '.astro', '.tmp']);
/** Windows deletes none that is in use, under whichever name. */
const PROGRAM = /\.(?:exe|dll|node)$/i;

/**
 * Gives the files to build what the repository has installed, each package by itself: programs write files of their own
 * beside them.
 */
export async function bringPackages(
  { tree, repository, folders }: PackagePlace,
  bring: Bring,
): Promise<void> {
  for (const folder of folders) {
    const packages = packagesOf(join(repository, folder));
    if (packages === null) continue;
    const target = join(folder, PACKAGES);
    makeFolder(tree, target);
    try {
      await bringEntries(repository, packages, join(tree, target), bring);
    } catch (error) {
      // Packages that are being installed come and go.
      const { code } = error as NodeJS.ErrnoException;
      throw code === 'ENOENT' || code === 'EINVAL' ? new CannotBuild(PACKAGES_CHANGE) : error;
    }
  }
}

/**
 * For a build without a sandbox. Some programs refuse links that lead out of the site's folder, so the folders are made
 * anew. Copies of files take next to no room on a Mac. Elsewhere they would take the packages' whole size, so the same
 * files get a further name.
 */
export async function copyPackages(place: PackagePlace): Promise<void> {
  const copy: Bring = async (source, target, isFolder) => {
    if (isFolder) {
      mkdirSync(target);
      await bringEntries(place.repository, source, target, copy);
    } else if (
      process.platform === 'darwin' ||
      PROGRAM.test(source) ||
      !(await isNamedAgain(source, target))
    ) {
      await copyFile(source, target, constants.COPYFILE_FICLONE);
    }
  };
  await bringPackages(place, copy);
}

async function bringEntries(repository: string, from: string, to: string, bring: Bring): Promise<void> {
  for (const entry of await readdir(from, { withFileTypes: true })) {
    const [source, target] = [join(from, entry.name), join(to, entry.name)];
    if (holdsPackages(from) && CACHES.has(entry.name)) continue;
    if (entry.isSymbolicLink()) copyLink(repository, source, target);
    else if (entry.isFile() || entry.isDirectory()) await bring(source, target, entry.isDirectory());
  }
}

/** Links lead to another part of the repository, which is the one that is built. On Windows they name its whole path. */
function copyLink(repository: string, source: string, target: string): void {
  const linksTo = readlinkSync(source);
  const isWhole = isAbsolute(linksTo) && isInside(linksTo, repository);
  symlinkSync(isWhole ? relative(dirname(source), linksTo) : linksTo, target, 'junction');
}

/** A file on another drive can't be. */
function isNamedAgain(source: string, target: string): Promise<boolean> {
  return link(source, target).then(
    () => true,
    () => false,
  );
}
