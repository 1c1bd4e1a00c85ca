import { findGitFolder } from '#daemon/repositories/git-folder.ts';
import { originIn, readSettings } from '#daemon/repositories/git-settings.ts';
import { placesOf } from '#daemon/repositories/repository-places.ts';
import type { SiteCode } from '#daemon/repositories/site-code.ts';

/** The code of a site that has just got this folder. */
export async function codeIn(path: string): Promise<SiteCode> {
  const gitFolder = await findGitFolder(path);
  return { path, origin: originIn(await readSettings({ path })), places: placesOf(path, gitFolder.path) };
}
