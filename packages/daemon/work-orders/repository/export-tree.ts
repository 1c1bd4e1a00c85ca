import { closeSync, mkdirSync, openSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { GitFailure } from '../../repositories/git-failure.ts';
import { askGit, type GitPlace } from '../../repositories/git-process.ts';
import { readBlobs } from './read-blobs.ts';
import { LINK } from './submitted-change.ts';

export interface TreeFile {
  mode: string;
  object: string;
  /** In bytes. */
  size: number;
  path: string;
}

const EXECUTABLE = '100755';

/** Writes files of a commit into an empty folder. */
export async function exportTree(
  mirror: GitPlace,
  files: readonly TreeFile[],
  folder: string,
): Promise<void> {
  // Before any link is there, so that no path can lead through one.
  for (const { path } of files) mkdirSync(dirname(join(folder, path)), { recursive: true });
  for await (const { file, content } of readBlobs(mirror, files)) {
    const opened = openSync(join(folder, file.path), 'wx', file.mode === EXECUTABLE ? 0o700 : 0o600);
    try {
      for await (const piece of content) writeFileSync(opened, piece);
    } finally {
      closeSync(opened);
    }
  }
  for (const { path } of files.filter(({ mode }) => mode === LINK)) makeLink(join(folder, path));
}

/** Where a link leads was written as git has it. That stays on Windows, which lets hardly anybody make links. */
function makeLink(path: string): void {
  const linksTo = readFileSync(path, 'utf8');
  rmSync(path);
  try {
    symlinkSync(linksTo, path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EPERM') throw error;
    writeFileSync(path, linksTo);
  }
}

/** A text file of a commit; null when it has none at that path. A link's text is where it leads. */
export async function fileAt(mirror: GitPlace, commit: string, path: string): Promise<string | null> {
  try {
    return await askGit(mirror, ['cat-file', 'blob', `${commit}:${path}`]);
  } catch (error) {
    if (error instanceof GitFailure && /does not exist|exists on disk|bad file/.test(error.said)) return null;
    throw error;
  }
}

/** All files of a commit, without submodules, whose files are in other repositories. */
export async function filesOf(mirror: GitPlace, commit: string): Promise<TreeFile[]> {
  const answer = await askGit(mirror, ['ls-tree', '-r', '-l', '-z', '--full-tree', commit]);
  const files = answer
    .split('\0')
    .filter(Boolean)
    .map((line) => {
      const tab = line.indexOf('\t');
      const [mode = '', type, object = '', size] = line.slice(0, tab).split(/ +/);
      return { mode, type, object, size: Number(size), path: line.slice(tab + 1) };
    })
    .filter(({ type }) => type === 'blob');
  // Git makes no such path, but reads one that somebody else made. On Windows, a backslash leads on too.
  if (files.some(({ path }) => path.split(/[/\\]/).includes('..'))) {
    throw new Error('A path leads out of the tree.');
  }
  return files;
}
