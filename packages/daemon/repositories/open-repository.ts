import {
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  symlinkSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import { findGitFolder, type GitFolder } from './git-folder.ts';
import { askGit, type GitPlace, NO_FILE } from './git-process.ts';
import { assertWithin, type Places } from './repository-places.ts';
import type { SiteCode } from './site-code.ts';

export interface OpenOptions {
  /** New objects belong to the repository. Otherwise they are gone when it is closed. */
  keepsObjects?: boolean;
  /** A list that takes the place of the repository's refs, which then stay as they are. */
  refs?: string;
}

/**
 * A repository without its settings. They may name programs for merging, signing, logging in and much else, and more of
 * them with each version of git, while whoever wrote them may be an agent. So git works in a folder of our own, which has
 * the refs and objects of the repository and nothing else of it.
 */
export class OpenRepository implements Disposable {
  /** The folder that stands for the repository. Its settings are ours. */
  readonly gitFolder: string;
  /** Stands for the working tree, and is empty. */
  readonly tree: string;
  readonly #own: GitFolder;
  readonly #places: Places;
  readonly #links: string[] = [];

  constructor(own: GitFolder, places: Places, options: OpenOptions = {}) {
    this.#own = own;
    this.#places = places;
    this.gitFolder = mkdtempSync(join(tmpdir(), `${PRODUCT_SLUG}-git-`));
    this.tree = join(this.gitFolder, 'tree');
    try {
      this.#fill(options);
    } catch (error) {
      this[Symbol.dispose]();
      throw error;
    }
  }

  get place(): GitPlace {
    return {
      folder: this.tree,
      env: {
        GIT_DIR: this.gitFolder,
        GIT_WORK_TREE: this.tree,
        GIT_CONFIG_NOSYSTEM: '1',
        GIT_CONFIG_GLOBAL: NO_FILE,
      },
      sees: { ...this.#places, [this.gitFolder]: this.gitFolder },
    };
  }

  run(...args: string[]): Promise<string> {
    return askGit(this.place, args);
  }

  [Symbol.dispose](): void {
    // First the links by themselves, so that nothing can go through them into the repository.
    for (const link of this.#links) unlinkSync(link);
    rmSync(this.gitFolder, { recursive: true, force: true, maxRetries: 3 });
  }

  #fill({ keepsObjects, refs }: OpenOptions): void {
    const { path, objectFormat } = this.#own;
    const objects = join(path, 'objects');
    mkdirSync(this.tree);
    writeFileSync(join(this.gitFolder, 'HEAD'), 'ref: refs/heads/.none\n');
    const hasTable = refs === undefined && existsSync(join(path, 'reftable'));
    if (hasTable) this.#linkFolder('reftable');
    if (refs === undefined) {
      this.#linkFolder('refs');
      this.#linkFile('packed-refs');
    } else {
      mkdirSync(join(this.gitFolder, 'refs'));
      writeFileSync(join(this.gitFolder, 'packed-refs'), refs);
    }
    mkdirSync(join(this.gitFolder, 'info'));
    for (const file of ['shallow', 'info/attributes']) this.#linkFile(file);
    if (keepsObjects) {
      this.#linkFolder('objects');
    } else {
      mkdirSync(join(this.gitFolder, 'objects/info'), { recursive: true });
      const quoted = objects.replaceAll('\\', '/').replaceAll('"', '\\"').replaceAll('\n', '\\n');
      writeFileSync(join(this.gitFolder, 'objects/info/alternates'), `"${quoted}"\n`);
    }
    const extensions = [
      objectFormat === 'sha256' && 'objectFormat = sha256',
      hasTable && 'refStorage = reftable',
      // Seen from here, objects that only the repository's index or reflog knows would be garbage.
      keepsObjects && 'preciousObjects = true',
    ].filter(Boolean);
    // What comes as a pack is safe from a clean-up of the repository until a branch leads to it.
    writeFileSync(
      join(this.gitFolder, 'config'),
      `[core]\nrepositoryFormatVersion = ${extensions.length > 0 ? 1 : 0}\nbare = true
alternateRefsCommand = true\n[gc]\nauto = 0\n[maintenance]\nauto = false\n[receive]\nautoGc = false
[transfer]\nunpackLimit = 1
[extensions]\n${extensions.join('\n')}\n`,
    );
  }

  #linkFolder(name: string): void {
    const link = join(this.gitFolder, name);
    symlinkSync(join(this.#own.path, name), link, 'junction');
    this.#links.push(link);
  }

  /** It may not be there yet. */
  #linkFile(name: string): void {
    const [from, link] = [join(this.#own.path, name), join(this.gitFolder, name)];
    // Windows lets hardly anybody make links to files.
    if (process.platform !== 'win32') {
      symlinkSync(from, link);
      this.#links.push(link);
    } else if (existsSync(from)) copyFileSync(from, link);
  }
}

/** Starting git to find a repository takes as long as most questions to it. */
const found = new Map<string, { mark: string; gitFolder: GitFolder }>();

/** Opens the repository of a site, as far as it's still what was noted. */
export async function openRepository(code: SiteCode, options?: OpenOptions): Promise<OpenRepository> {
  const { path, places = { [path]: path } } = code;
  const before = found.get(path);
  const mark = markOf(path);
  const gitFolder = before && before.mark === mark ? before.gitFolder : await findGitFolder(path);
  // The sandbox holds git to that, too, but can't say why it finds nothing.
  assertWithin(places, gitFolder.path);
  if (mark !== null) found.set(path, { mark, gitFolder });
  return new OpenRepository(gitFolder, places, options);
}

/** Opens one that a site's came from. It may lead anywhere, and the git that asks it sees all files. */
export async function openRemote(folder: string): Promise<OpenRepository> {
  return new OpenRepository(await findGitFolder(folder), {}, { keepsObjects: true });
}

/** Another one as soon as another repository is there. In a further working tree, a file says where the repository is. */
function markOf(folder: string): string | null {
  const git = lstatSync(join(folder, '.git'), { throwIfNoEntry: false });
  if (!git) return null;
  return [git.dev, git.ino, git.birthtimeMs, git.isDirectory() || git.ctimeMs].join();
}
