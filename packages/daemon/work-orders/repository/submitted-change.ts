import { AppError } from '#shared/errors/app-error.ts';
import { GitFailure } from '../../repositories/git-failure.ts';
import { askGit, type GitPlace, tryGit } from '../../repositories/git-process.ts';
import type { Mirror } from '../../repositories/mirrors.ts';
import { commitsIn, isPartOf, OWN_BRANCHES, PUSHED_BRANCHES, readRefs } from '../../repositories/refs.ts';
import type { LeaseBase } from '../lease.ts';
import { commitNamed } from '../named-work.ts';
import { branchNamed, noBaseBranch, pushedBase, tipOf } from './base-branch.ts';
import { readBlobs } from './read-blobs.ts';

export interface ChangedFile {
  path: string;
  /** As git writes it: links and submodules have modes of their own. */
  mode: string;
  /** The stored contents; null where the file was not there. */
  before: string | null;
  after: string | null;
}

export interface SubmittedFile extends ChangedFile {
  /** Where a link leads; null for everything else. */
  linksTo: string | null;
}

/** What a branch changes, from the commit that the work started from. */
export interface SubmittedChange {
  branch: string | null;
  base: string;
  head: string;
  files: SubmittedFile[];
}

export interface Submitted {
  branchName: string | undefined;
  commitSha: string | undefined;
  /** The commit that the agent took the order at. */
  leasedAt: string | null;
  base: LeaseBase;
}

export const LINK = '120000';
/** In bytes. No system has longer paths. */
const LONGEST_LINK = 4096;
/** In bytes. To compare more with what the order allows would hold everybody up. */
const LONGEST_LINKS = 4_000_000;
const SUBMODULE = '160000';

export async function findChange(mirror: Mirror, submitted: Submitted): Promise<SubmittedChange> {
  const { branch, head } = await findHead(mirror, submitted);
  const base = await startOf(mirror, head, submitted);
  const whole = { branch, base, head, files: await submittedFiles(mirror, base, head) };
  // Work that puts back what went live since its order was taken leaves the site as it was then.
  const change = whole.files.length > 0 ? whole : await withoutOthersWork(mirror, whole, submitted.base);
  if (change.files.length > 0) return change;
  throw new AppError(
    'conflict',
    'There is no change in what was submitted.',
    { reason: 'no_change' },
    COMMIT,
  );
}

const COMMIT =
  'Commit the work to a branch, then submit that. If nothing has to change, ask the owner whether to cancel the Work Order.';

async function findHead(
  mirror: Mirror,
  { branchName, commitSha }: Pick<Submitted, 'branchName' | 'commitSha'>,
): Promise<{ branch: string | null; head: string }> {
  const typed = branchName?.trim().replace(/^refs\/heads\//, '') || null;
  const branch = branchNamed(await readRefs(mirror), typed);
  const commit = commitNamed(commitSha);
  if (branch !== null && !(await isBranchName(mirror, branch))) {
    throw new AppError('invalid_input', 'This is no name that a branch can have.', { field: 'branchName' });
  }
  if (branch === null && commit === null) {
    throw new AppError('invalid_input', 'Name the branch or the commit that holds the work.', {}, COMMIT);
  }
  const refs = branch === null ? [] : [OWN_BRANCHES + branch, PUSHED_BRANCHES + branch];
  const found = await commitsIn(mirror, commit === null ? refs : [...refs, commit]);
  const [own, pushed] = refs.map((name) => found.get(name));
  const tip = await tipOf(mirror, own, pushed);
  const head = commit === null ? tip : found.get(commit);
  const isDamaged = refs.some((name) => mirror.damaged.includes(name));
  if (!head || isDamaged) {
    assertOriginHeard(mirror);
    if (isDamaged) throw new GitFailure('repository_unreadable');
    const { origin } = mirror;
    const why = origin instanceof AppError ? ` ${origin.message}` : '';
    const what = commit === null ? `branch "${branch}"` : `commit ${commit}`;
    const isAsked = origin === 'asked';
    throw new AppError(
      'not_found',
      `There is no ${what} in the site's repository${isAsked ? ', nor where that one came from' : ''}.${why}`,
      { branchName: branch, commitSha: commit },
      `${isAsked ? 'Push the branch' : 'Bring it into the code folder'}, then submit it again.`,
    );
  }
  // The owner would merge the branch, with what nobody has checked.
  if (tip && ![own, pushed].includes(head)) {
    throw new AppError(
      'conflict',
      `The branch "${branch}" is not at the commit ${commit}.`,
      { branchName: branch, commitSha: commit },
      'Submit the branch as it is, without naming a commit.',
    );
  }
  return { branch, head };
}

/** Whoever lacks what only "origin" may know reads why that can't be told. Many hosts never let a stranger in. */
export function assertOriginHeard({ origin }: Mirror): void {
  if (origin instanceof AppError && origin.details.reason !== 'remote_unreadable') throw origin;
}

async function isBranchName(mirror: GitPlace, name: string): Promise<boolean> {
  return (
    !/^(?:-|refs\/)/.test(name) && (await tryGit(mirror, ['check-ref-format', `refs/heads/${name}`])) !== null
  );
}

/**
 * Where the work left the base branch. Where the agent took the order counts before where that branch is now on this
 * computer, or the agent could move it and have hidden a part of its work. So does what was pushed, where the other is lost.
 */
async function startOf(mirror: Mirror, head: string, { leasedAt, base }: Submitted): Promise<string> {
  const start =
    (await parting(mirror, head, leasedAt)) ??
    (await parting(mirror, head, leasedAt && pushedBase(base))) ??
    (await parting(mirror, head, base.commit));
  if (start) return start;
  if (base.commit === null) {
    assertOriginHeard(mirror);
    throw noBaseBranch(base);
  }
  throw new AppError(
    'conflict',
    "The work has nothing in common with the site's base branch.",
    { reason: 'unrelated' },
    'Begin a new branch where the playbook says, and commit the work there.',
  );
}

/** The change without what others have pushed to the base branch since the agent took the order. */
export async function withoutOthersWork(
  mirror: GitPlace,
  change: SubmittedChange,
  base: LeaseBase,
): Promise<SubmittedChange> {
  const later = await parting(mirror, change.head, pushedBase(base));
  if (!later || !(await isPartOf(mirror, change.base, later))) return change;
  return { ...change, base: later, files: await submittedFiles(mirror, later, change.head) };
}

/** The newest commit that two others have below them; null where there is none. */
export async function parting(mirror: GitPlace, head: string, commit: string | null): Promise<string | null> {
  return commit && (await tryGit(mirror, ['merge-base', commit, head]));
}

export async function changedFiles(mirror: GitPlace, base: string, head: string): Promise<ChangedFile[]> {
  const answer = await askGit(mirror, ['diff-tree', '-r', '-z', '--no-renames', base, head]);
  const parts = answer.split('\0');
  const files: ChangedFile[] = [];
  for (let index = 0; index + 1 < parts.length; index += 2) {
    const [modeBefore, mode = '', ...objects] = parts[index]!.split(' ');
    const [old = null, after = null] = objects.map((object) => (/^0+$/.test(object) ? null : object));
    // That of a submodule is a commit, which another repository holds.
    const before = modeBefore === `:${SUBMODULE}` ? null : old;
    files.push({ path: parts[index + 1]!, mode, before, after });
  }
  return files;
}

async function submittedFiles(mirror: GitPlace, base: string, head: string): Promise<SubmittedFile[]> {
  const changed = await changedFiles(mirror, base, head);
  const files = changed.map((file): SubmittedFile => ({ ...file, linksTo: null }));
  const links = files.flatMap((link) => (link.mode === LINK ? { link, object: link.after! } : []));
  let left = LONGEST_LINKS;
  for await (const { file, size, content } of readBlobs(mirror, links)) {
    const { link } = file;
    left -= size;
    if (size > LONGEST_LINK || left < 0) {
      throw new AppError(
        'conflict',
        `The links in the change are too long or too many to be checked. One of them is ${link.path}.`,
        { reason: 'long_links', path: link.path },
        'Take it out of the change, and all installed packages too, then submit it again.',
      );
    }
    link.linksTo = Buffer.concat(await Array.fromAsync(content)).toString();
  }
  return files;
}
