import { GitFailure } from './git-failure.ts';
import { askGit, type GitPlace } from './git-process.ts';

/** What git answers about a repository. */
export function runGit(place: GitPlace, ...args: string[]): Promise<string> {
  return askGit(place, args);
}

/** Null where git answers no, which some commands do by failing. */
export async function tryGit(place: GitPlace, ...args: string[]): Promise<string | null> {
  try {
    return (await askGit(place, args)).trim();
  } catch (error) {
    if (error instanceof GitFailure && error.isNo) return null;
    throw error;
  }
}
