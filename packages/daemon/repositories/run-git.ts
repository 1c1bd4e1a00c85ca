import { connectRemote } from './connect-remote.ts';
import { GitFailure } from './git-failure.ts';
import { askGit } from './git-process.ts';
import { openRepository } from './open-repository.ts';
import type { SiteCode } from './site-code.ts';

const REMOTE_MS = 120_000;
/** No window opens on the owner's desk that asks for a password. */
export const ASKS_NOBODY = { GIT_ASKPASS: '', SSH_ASKPASS_REQUIRE: 'never', GCM_INTERACTIVE: 'never' };

/** What git answers about the code of a site, whatever the settings of the repository say. */
export async function runGit(code: SiteCode, ...args: string[]): Promise<string> {
  using repository = await openRepository(code);
  return await repository.run(...args);
}

/** Null where git answers no, which some commands do by failing. */
export async function tryGit(code: SiteCode, ...args: string[]): Promise<string | null> {
  try {
    return (await runGit(code, ...args)).trim();
  } catch (error) {
    if (error instanceof GitFailure && error.isNo) return null;
    throw error;
  }
}

const LIST = ['for-each-ref', '--format=%(objectname) %(refname)'];

/**
 * Fetches from where the repository came from, pushes to it or asks it something. There it is called "origin". Whoever
 * has the owner's logins sees all files of theirs, so that one works on a list of the refs, and what it has changed
 * there is brought into the repository's own afterwards.
 */
export async function runGitOnline(code: SiteCode, ...args: string[]): Promise<string> {
  const refs = await runGit(code, ...LIST);
  using repository = await openRepository(code, { keepsObjects: true, refs });
  using remote = await connectRemote(repository, code);
  // What agents hand in is fetched at any hour. The owner waits for all else.
  const env = { ...remote.place.env, ...(args.includes('fetch') && ASKS_NOBODY) };
  const answer = await askGit({ ...remote.place, env }, args, REMOTE_MS).catch((error) => {
    throw (error instanceof GitFailure && error.reason !== 'git_missing' && remote.problem) || error;
  });
  const known = new Set(refs.split('\n'));
  const changed = (await repository.run(...LIST)).split('\n').filter((line) => !known.has(line));
  if (changed.length === 0) return answer;
  using own = await openRepository(code);
  const updates = changed.map((line) => line.replace(/(.+) (.+)/, 'update $2 $1\n')).join('');
  // One git for all of them: the first fetch for a long time can bring hundreds.
  await askGit(own.place, ['update-ref', '--stdin'], REMOTE_MS, updates);
  return answer;
}
