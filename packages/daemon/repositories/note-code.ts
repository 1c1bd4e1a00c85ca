import { readdirSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { isInside, realPath } from '#engine/storage/is-inside.ts';
import { orNothing } from '#engine/storage/or-nothing.ts';
import { readPlainFile } from '#engine/storage/read-plain-file.ts';
import { getSite, listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { remoteFolders } from './ask-origin.ts';
import { GitFailure } from './git-failure.ts';
import { findGitFolder } from './git-folder.ts';
import { originIn, readSettings } from './git-settings.ts';
import { type Places, placesOf } from './repository-places.ts';
import { noteOf, type SiteCode, saveNote } from './site-code.ts';

/** For a drive that doesn't answer. Whoever starts the service waits for it, and gives up after 15 seconds. */
const LONGEST_MS = 10_000;
const LONGEST_FILE = 65_536;

/**
 * Notes what the sites' code consists of. To be called when the service starts, and whenever a site may have got another
 * code folder, or none. What is noted of the same folder stays.
 */
export async function noteCode(
  { control, workspace }: Pick<WorkspaceManager, 'control' | 'workspace'>,
  sites: readonly SiteRow[],
): Promise<void> {
  const folders = listSites(workspace).flatMap(({ repo_path: path }) => path || []);
  const noted = sites.map(async (site) => {
    const path = site.repo_path || null;
    const known = noteOf(control, site);
    const isSame = (known?.path ?? null) === path;
    if (isSame && (!known || known.places)) return;
    const note = path === null ? null : await read(path, folders);
    // The owner may have chosen another one meanwhile.
    if ((getSite(workspace, site.site_uid)?.repo_path || null) !== path) return;
    saveNote(control, site, note && isSame ? { ...note, origin: known?.origin ?? note.origin } : note);
  });
  await Promise.all(noted);
}

/** Null where the site has none. What couldn't be read when it got its folder is noted as soon as that can be. */
export async function codeOf(
  stores: Pick<WorkspaceManager, 'control' | 'workspace'>,
  site: SiteRow,
): Promise<SiteCode | null> {
  const { repo_path: path } = site;
  if (!path) return null;
  await noteCode(stores, [site]);
  const note = noteOf(stores.control, site);
  return note?.path === path ? note : { path, origin: null };
}

async function read(path: string, folders: readonly string[]): Promise<SiteCode> {
  // The folder may not be there yet, or git, and an agent can prepare much that fails. The service has to start anyway.
  const [origin, places] = await Promise.all([
    readOrigin(path, folders).catch(() => null),
    readPlaces(path, folders).catch(() => null),
  ]);
  return { path, origin, ...(places && { places }) };
}

/** Null where it lies in a folder in which agents work, who could have it lead to another client's repository. */
async function readOrigin(path: string, folders: readonly string[]): Promise<string | null> {
  const settings = await readSettings({ path }, LONGEST_MS);
  const remotes = remoteFolders({ path }, settings).flatMap((remote) => [remote, realPath(remote)]);
  const agents = [path, ...folders].flatMap((folder) => [folder, realPath(folder)]);
  return remotes.some((remote) => agents.some((folder) => isInside(remote, folder)))
    ? null
    : originIn(settings);
}

/**
 * Without those in other sites' folders: an agent can have prepared the repository before the owner chose it. Such a
 * place counts where that repository itself says that it is this folder's too.
 */
async function readPlaces(path: string, folders: readonly string[]): Promise<Places> {
  const own = realPath(path);
  const others = folders.filter((folder) => realPath(folder) !== own);
  // Within another site's folder, it can be a link that leads out of there.
  if (others.some((other) => isInside(path, other) && !isInside(own, realPath(other)))) return {};
  try {
    const { path: gitFolder } = await findGitFolder(path, LONGEST_MS);
    const isListed = treesOf(gitFolder).some((tree) => relative(realPath(tree), own) === '');
    const isOthers = (real: string) => others.some((other) => isInside(real, realPath(other)));
    const places = Object.entries(placesOf(path, gitFolder)).filter(
      ([, real]) => isInside(real, own) || (isListed && isInside(real, gitFolder)) || !isOthers(real),
    );
    return Object.fromEntries(places);
  } catch (error) {
    // One may be made later. Git then finds only what lies in the folder.
    if (error instanceof GitFailure && error.reason === 'no_repository') return { [path]: own };
    throw error;
  }
}

/** The further working trees that a repository lists, and that of a submodule. */
function treesOf(gitFolder: string): string[] {
  const trees = join(gitFolder, 'worktrees');
  const textOf = (file: string) => orNothing(() => [readPlainFile(file, LONGEST_FILE) ?? '']);
  const listed = orNothing(() => readdirSync(trees)).flatMap((name) =>
    textOf(join(trees, name, 'gitdir')).map((git) => dirname(resolve(trees, name, git.trim()))),
  );
  const [, own] = /^\s*worktree = "?([^"\n]+)/m.exec(textOf(join(gitFolder, 'config')).join()) ?? [];
  return own === undefined ? listed : [...listed, resolve(gitFolder, own)];
}
