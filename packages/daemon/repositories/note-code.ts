import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { realPath } from '#engine/storage/is-inside.ts';
import { getSite, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { GitFailure } from './git-failure.ts';
import { findGitFolder } from './git-folder.ts';
import { originIn, readSettings } from './git-settings.ts';
import { type Places, placesOf } from './repository-places.ts';
import { type CodeNote, noteOf, saveNote } from './site-code.ts';

/** For a drive that doesn't answer. Whoever starts the service waits for it, and gives up after 15 seconds. */
const LONGEST_MS = 10_000;

/**
 * Notes what the sites' code consists of. To be called when the service starts, and whenever a site may have got another
 * code folder, or none. What is noted of the same folder stays.
 */
export async function noteCode(
  { control, workspace }: Pick<WorkspaceManager, 'control' | 'workspace'>,
  sites: readonly SiteRow[],
): Promise<void> {
  const noted = sites.map(async (site) => {
    const path = site.repo_path || null;
    const known = noteOf(control, site);
    const isSame = (known?.path ?? null) === path;
    if (isSame && (!known || known.places)) return;
    const note = path === null ? null : await read(path);
    // The owner may have chosen another one meanwhile.
    if ((getSite(workspace, site.site_uid)?.repo_path || null) !== path) return;
    saveNote(control, site, note && isSame ? { ...note, origin: known?.origin ?? note.origin } : note);
  });
  await Promise.all(noted);
}

async function read(path: string): Promise<CodeNote> {
  const [origin, places] = await Promise.all([
    unlessUnread(readSettings({ path }, LONGEST_MS).then(originIn)),
    unlessUnread(readPlaces(path)),
  ]);
  return { path, origin: origin ?? null, ...(places && { places }) };
}

async function readPlaces(path: string): Promise<Places> {
  try {
    return placesOf(path, (await findGitFolder(path, LONGEST_MS)).path);
  } catch (error) {
    // One may be made later. Git then finds only what lies in the folder.
    if (error instanceof GitFailure && error.reason === 'no_repository') return { [path]: realPath(path) };
    throw error;
  }
}

/** The folder may not be there yet, or git, or its drive doesn't answer. */
async function unlessUnread<Answer>(answer: Promise<Answer>): Promise<Answer | undefined> {
  try {
    return await answer;
  } catch (error) {
    if (error instanceof GitFailure) return undefined;
    throw error;
  }
}
