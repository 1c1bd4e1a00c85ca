import { AppError } from '#shared/errors/app-error.ts';
import { GitFailure } from '../../repositories/git-failure.ts';
import { readSettings } from '../../repositories/git-settings.ts';
import { runGit, runGitOnline, tryGit } from '../../repositories/run-git.ts';
import type { SiteCode } from '../../repositories/site-code.ts';
import type { LeaseBase } from '../lease.ts';
import { commitNamed } from '../named-work.ts';
import { branchOf } from './base-branch.ts';

export interface ChangedFile {
  path: string;
  /** As git writes it: links and submodules have modes of their own. */
  mode: string;
  /** Where a link leads; null for everything else. */
  linksTo: string | null;
  /** The stored contents; null where the file was not there. */
  before: string | null;
  after: string | null;
}

/** What a branch changes, from the commit that the work started from. */
export interface SubmittedChange {
  branch: string | null;
  base: string;
  head: string;
  files: ChangedFile[];
}

export interface Submitted {
  branchName: string | undefined;
  commitSha: string | undefined;
  /** The commit that the agent took the order at. */
  leasedAt: string | null;
  base: LeaseBase;
}

const LINK = '120000';
const SUBMODULE = '160000';

/** Finds what was submitted in the site's own repository, or fetches it from where that one came from. */
export async function findChange(code: SiteCode, submitted: Submitted): Promise<SubmittedChange> {
  const { branch, head } = await findHead(code, submitted);
  const base = await startOf(code, head, submitted);
  await fetchLeftOut(code, base, head);
  const files = await changedFiles(code, base, head);
  if (files.length > 0) return { branch, base, head, files };
  throw new AppError(
    'conflict',
    'There is no change in what was submitted.',
    { reason: 'no_change' },
    COMMIT,
  );
}

const COMMIT = 'Commit the work to a branch, then submit that.';

async function findHead(
  code: SiteCode,
  { branchName, commitSha }: Pick<Submitted, 'branchName' | 'commitSha'>,
): Promise<{ branch: string | null; head: string }> {
  const branch = branchName?.trim().replace(/^refs\/heads\//, '') || null;
  const commit = commitNamed(commitSha);
  if (branch !== null && !(await isBranchName(code, branch))) {
    throw new AppError('invalid_input', 'This is no name that a branch can have.', { field: 'branchName' });
  }
  if (branch === null && commit === null) {
    throw new AppError('invalid_input', 'Name the branch or the commit that holds the work.', {}, COMMIT);
  }
  const tip = branch && (await tipOf(code, branch));
  if (commit === null) {
    if (tip) return { branch, head: tip };
    throw new AppError(
      'not_found',
      `There is no branch "${branch}" in the site's repository, nor where that one came from.`,
      { branchName: branch },
      'Push the branch, then submit it again.',
    );
  }
  const head = (await commitOf(code, commit)) ?? (await fetchCommit(code, commit));
  if (!head) {
    throw new AppError(
      'not_found',
      `There is no commit ${commit} in the site's repository.`,
      { commitSha: commit },
      'Push the branch that it is on, then submit it again.',
    );
  }
  // The owner would merge the branch, with what nobody has checked.
  if (tip && tip !== head) {
    throw new AppError(
      'conflict',
      `The branch "${branch}" is not at the commit ${commit}.`,
      { branchName: branch, commitSha: commit },
      'Submit the branch as it is, without naming a commit.',
    );
  }
  return { branch, head };
}

async function isBranchName(code: SiteCode, name: string): Promise<boolean> {
  return !name.startsWith('-') && (await tryGit(code, 'check-ref-format', `refs/heads/${name}`)) !== null;
}

/** A branch of this computer, or else as it is now where it was pushed to. */
async function tipOf(code: SiteCode, branch: string): Promise<string | null> {
  const own = await commitOf(code, `refs/heads/${branch}`);
  if (own) return own;
  return fetchCommit(code, `refs/remotes/origin/${branch}`, branch);
}

/** A commit as it is known once the remote was asked. What the owner can mend about that is told where it is needed. */
async function fetchCommit(code: SiteCode, name: string, branch?: string): Promise<string | null> {
  const problem = await fetch(code, branch);
  const found = await commitOf(code, name);
  if (found === null && problem && !(problem instanceof GitFailure)) throw problem;
  return found;
}

/** Answers why it failed, if it did. Many repositories were never pushed anywhere. */
async function fetch(code: SiteCode, branch?: string): Promise<AppError | null> {
  const refs = branch === undefined ? [] : [`+refs/heads/${branch}:refs/remotes/origin/${branch}`];
  try {
    await runGitOnline(
      code,
      ...['fetch', '--quiet', '--no-tags', '--no-write-fetch-head', '--end-of-options', 'origin', ...refs],
    );
    return null;
  } catch (error) {
    if (error instanceof AppError) return error;
    throw error;
  }
}

/**
 * A repository that leaves out files until they are needed lacks those of others' work, whoever fetched it. All that the
 * work consists of is looked through, and all of the site is built.
 */
async function fetchLeftOut(code: SiteCode, base: string, head: string): Promise<void> {
  const { repository: settings } = await readSettings(code);
  // Any other has all its files, and to look for each of them takes a second in a large one.
  if (!settings.some(([name]) => /\.(?:promisor|partialclone)$/.test(name))) return;
  const missing = async (...commits: string[]) => {
    const list = ['rev-list', '--objects', '--no-object-names', '--missing=print', ...commits];
    return (await runGit(code, ...list)).match(/(?<=^\?).+/gm) ?? [];
  };
  const objects = [...(await missing(head, `^${base}`)), ...(await missing('--no-walk', base, head))];
  // No more at once than a command has room for.
  for (let at = 0; at < objects.length; at += 500) {
    await runGitOnline(
      code,
      // Or the remote would take whatever else is in a commit that is here for known.
      ...['-c', 'fetch.negotiationAlgorithm=noop', 'fetch', '--quiet', '--no-tags', '--no-write-fetch-head'],
      ...['--filter=blob:none', '--end-of-options', 'origin', ...objects.slice(at, at + 500)],
    );
  }
}

export async function commitOf(code: SiteCode, name: string): Promise<string | null> {
  try {
    const answer = await runGit(
      code,
      ...['rev-parse', '--verify', '--quiet', '--end-of-options', `${name}^{commit}`],
    );
    return answer.trim() || null;
  } catch (error) {
    if (error instanceof GitFailure && error.said === '') return null;
    throw error;
  }
}

/**
 * Where the work left the base branch. That is no earlier than where the agent took the order, or it could have moved
 * the base branch of this computer and have hidden a part of its work.
 */
async function startOf(code: SiteCode, head: string, { leasedAt, base }: Submitted): Promise<string> {
  const start = (await parting(code, head, leasedAt)) ?? (await parting(code, head, base.commit));
  if (start) return start;
  throw new AppError(
    'conflict',
    "The work has nothing in common with the site's base branch.",
    { reason: 'unrelated' },
    'Start a branch from the base branch, and commit the work there.',
  );
}

/** The change without what others have pushed to the base branch since the agent took the order. */
export async function withoutOthersWork(
  code: SiteCode,
  change: SubmittedChange,
  base: LeaseBase,
): Promise<SubmittedChange> {
  const branch = branchOf(base.ref);
  // Work on top of others' has more than one commit, so there is often no need to ask.
  const isOneCommit = (await tryGit(code, 'rev-list', '--count', `${change.base}..${change.head}`)) === '1';
  if (!branch || isOneCommit) return change;
  const problem = await fetch(code, branch);
  // The owner has to choose it anew. Until then, others' work would count as the agent's.
  if (problem?.details.reason === 'origin_changed') throw problem;
  if (problem) return change;
  const pushed = await commitOf(code, `refs/remotes/origin/${branch}`);
  const later = await parting(code, change.head, pushed);
  const isLater = later && (await tryGit(code, 'merge-base', '--is-ancestor', change.base, later)) !== null;
  if (!isLater) return change;
  return { ...change, base: later, files: await changedFiles(code, later, change.head) };
}

async function parting(code: SiteCode, head: string, commit: string | null): Promise<string | null> {
  return commit && (await tryGit(code, 'merge-base', commit, head));
}

export async function changedFiles(code: SiteCode, base: string, head: string): Promise<ChangedFile[]> {
  const answer = await runGit(
    code,
    ...['diff-tree', '-r', '--raw', '-z', '--no-abbrev', '--no-renames', '--no-ext-diff'],
    // The repository's own settings can leave submodules out.
    ...['--ignore-submodules=none', base, head],
  );
  const parts = answer.split('\0');
  const files: ChangedFile[] = [];
  for (let index = 0; index + 1 < parts.length; index += 2) {
    const [modeBefore, mode = '', ...objects] = parts[index]!.split(' ');
    const [old = null, after = null] = objects.map((object) => (/^0+$/.test(object) ? null : object));
    // That of a submodule is a commit, which another repository holds.
    const before = modeBefore === `:${SUBMODULE}` ? null : old;
    const linksTo = mode === LINK ? await runGit(code, 'cat-file', 'blob', after!) : null;
    files.push({ path: parts[index + 1]!, mode, linksTo, before, after });
  }
  return files;
}
