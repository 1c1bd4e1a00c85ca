import { dirname, resolve } from 'node:path';
import { realPath } from '#engine/storage/is-inside.ts';
import { askGit, type GitPlace, NO_FILE } from './git-process.ts';

/** Where a repository keeps what it consists of: for a further working tree, what it shares with the others. */
export interface GitFolder {
  path: string;
  objectFormat: string;
}

/** The owner may have git use a bare repository only where it is named. Here it is, and nothing of it is run. */
export const ALSO_BARE = ['-c', 'safe.bareRepository=all'];
const WHERE = [...ALSO_BARE, 'rev-parse', '--git-common-dir', '--show-object-format'];

/** The one of a folder, and of none above it. */
export async function findGitFolder(folder: string, longestMs?: number): Promise<GitFolder> {
  const [path = '', objectFormat = ''] = (await askGit(asItIs(folder), WHERE, { longestMs })).split('\n');
  return { path: realPath(resolve(folder, path)), objectFormat };
}

/** For the two questions that run nothing: where a repository is, and what its settings say. */
export function asItIs(folder: string): GitPlace {
  return { folder, env: { GIT_CEILING_DIRECTORIES: dirname(realPath(folder)) } };
}

/** Git in a folder of ours, where nothing counts that the owner or the system have set. */
export function ownGitPlace(folder: string): GitPlace {
  const env = {
    GIT_DIR: folder,
    GIT_CONFIG_NOSYSTEM: '1',
    GIT_CONFIG_GLOBAL: NO_FILE,
    // Git 3 has another form for branches, in which nobody can clear up after a git that was ended.
    GIT_DEFAULT_REF_FORMAT: 'files',
  };
  return { folder, env };
}
