import {
  copyFileSync,
  existsSync,
  mkdtempSync,
  rmSync,
  statSync,
  symlinkSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import { findGitFolder, type GitFolder, ownGitPlace } from './git-folder.ts';
import type { GitPlace } from './git-process.ts';
import { settingsFile } from './git-settings.ts';
import { assertWithin, type Places } from './repository-places.ts';
import type { SiteCode } from './site-code.ts';

/**
 * A repository without its settings. They may name programs for merging, signing, logging in and much else, and more of
 * them with each version of git, while whoever wrote them may be an agent. So git works in a folder of our own, which has
 * the refs and objects of the repository and nothing else of it.
 */
class OpenRepository implements Disposable {
  readonly place: GitPlace;
  readonly objectFormat: string;
  readonly #links: string[] = [];

  constructor({ path, objectFormat }: GitFolder, places: Places) {
    const folder = mkdtempSync(join(tmpdir(), `${PRODUCT_SLUG}-git-`));
    this.place = { ...ownGitPlace(folder), sees: { ...places, [folder]: folder } };
    this.objectFormat = objectFormat;
    try {
      const hasTable = existsSync(join(path, 'reftable'));
      const settings = settingsFile([
        ['core.repositoryFormatVersion', '1'],
        ['core.bare', 'true'],
        ['extensions.objectFormat', objectFormat],
        ...(hasTable ? [['extensions.refStorage', 'reftable'] as const] : []),
        // Seen from here, objects that only the repository's index or reflog knows would be garbage.
        ['extensions.preciousObjects', 'true'],
        ['receive.autoGc', 'false'],
        // It says which commit follows which, and git would believe it.
        ['core.commitGraph', 'false'],
        // Otherwise git looks for the branches of whoever lends it objects.
        ['core.alternateRefsCommand', 'true'],
        // What comes is there as a whole or not at all.
        ['transfer.unpackLimit', '1'],
      ]);
      writeFileSync(join(folder, 'config'), settings);
      writeFileSync(join(folder, 'HEAD'), 'ref: refs/heads/none\n');
      const parts = ['objects', 'refs', 'packed-refs', 'shallow', ...(hasTable ? ['reftable'] : [])];
      for (const name of parts) this.#link(path, name);
    } catch (error) {
      this[Symbol.dispose]();
      throw error;
    }
  }

  [Symbol.dispose](): void {
    // First the links by themselves, so that nothing can go through them into the repository.
    for (const link of this.#links) unlinkSync(link);
    rmSync(this.place.folder, { recursive: true, force: true, maxRetries: 3 });
  }

  /** A file may not be there yet. */
  #link(own: string, name: string): void {
    const [from, link] = [join(own, name), join(this.place.folder, name)];
    const found = statSync(from, { throwIfNoEntry: false });
    // Windows lets hardly anybody make links to files.
    if (process.platform === 'win32' && !found?.isDirectory()) {
      if (found) copyFileSync(from, link);
      return;
    }
    symlinkSync(from, link, 'junction');
    this.#links.push(link);
  }
}

/** Opens the repository of a site, as far as it's still what was noted. */
export async function openRepository({ path, places = { [path]: path } }: SiteCode): Promise<OpenRepository> {
  const gitFolder = await findGitFolder(path);
  // The sandbox holds git to that, too, but can't say why it finds nothing.
  assertWithin(places, gitFolder.path);
  return new OpenRepository(gitFolder, places);
}

/** Opens one that a site's came from. It may lead anywhere, and the git that asks it sees all files. */
export async function openRemote(folder: string): Promise<OpenRepository> {
  const own = await findGitFolder(folder);
  const opened = new OpenRepository(own, {});
  // It names the branch that others begin with.
  copyFileSync(join(own.path, 'HEAD'), join(opened.place.folder, 'HEAD'));
  return opened;
}

/** Lets a git that works in a folder of ours fetch from an open repository and push to it. */
export function withAccessTo({ place: { sees } }: OpenRepository, own: GitPlace): GitPlace {
  return {
    ...own,
    env: { ...own.env, GIT_ALLOW_PROTOCOL: 'file' },
    sees: { ...sees, [own.folder]: own.folder },
  };
}
