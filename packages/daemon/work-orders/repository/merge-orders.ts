import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, posix } from 'node:path';
import { PRODUCT_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { GitFailure } from '../../repositories/git-failure.ts';
import { askGit, type GitPlace } from '../../repositories/git-process.ts';
import { readSettings, valuesOf } from '../../repositories/git-settings.ts';
import { isPartOf } from '../../repositories/refs.ts';
import type { SiteCode } from '../../repositories/site-code.ts';
import { exportTree, filesOf } from './export-tree.ts';
import { type ReleaseStart, whatToBringFirst } from './release-start.ts';
import { changedFiles } from './submitted-change.ts';

/** What was checked of the work on an order: the files that it changes from one commit to the other. */
export interface CheckedWork {
  title: string;
  base: string;
  head: string;
  /** The commit that its agent took the order at. */
  leasedAt: string | null;
  /** What was handed in for other orders. Only who releases the work has to know. */
  otherHeads?: readonly string[];
}

/** What work changes in a release, from one commit to the next. */
export type Released<Work> = Work & { before: string; after: string };

/**
 * Puts what was checked of several orders, one after the other, onto the commit that a release begins from, and leaves out
 * what was merged before. No branch of the mirror leads to what they end with.
 */
export async function mergeOrders<Work extends CheckedWork>(
  mirror: GitPlace,
  code: SiteCode,
  start: ReleaseStart,
  works: readonly Work[],
): Promise<Released<Work>[]> {
  using opened = new DisposableStack();
  const folder = mkdtempSync(join(tmpdir(), `${PRODUCT_SLUG}-merge-`));
  opened.defer(() => rmSync(folder, { recursive: true, force: true, maxRetries: 3 }));
  // They tell which files are merged line by line, and in which way.
  const files = await filesOf(mirror, start.commit);
  const attributes = files.filter(({ path }) => posix.basename(path) === '.gitattributes');
  await exportTree(mirror, attributes, folder);
  const place = { ...mirror, folder, env: { ...mirror.env, ...(await author(code)), GIT_WORK_TREE: folder } };
  const steps: Released<Work>[] = [];
  for (const work of works) {
    const before = steps.at(-1)?.after ?? start.commit;
    try {
      if (await wasMerged(place, start, work)) continue;
      steps.push({ ...work, before, after: await mergeWork(place, start, before, work) });
    } catch (error) {
      throw error instanceof GitFailure && error.isNo ? cannotMerge() : error;
    }
  }
  return steps;
}

/**
 * Whether the base branch has had all that the work changes at some time since its agent began, however it was merged: put
 * there once more, the work changes nothing. What of it is gone by now was taken out. Its commits alone tell nothing: other
 * work, begun on it, can have put its files back.
 */
async function wasMerged(
  place: GitPlace,
  { branch, commit: start }: ReleaseStart,
  { base, head, leasedAt }: CheckedWork,
): Promise<boolean> {
  const list = async (...which: string[]) => {
    const log = ['log', '--format=%H %T', '--ignore-missing', start, `^${base}^@`, ...which];
    return (await askGit(place, log)).split('\n').filter(Boolean);
  };
  // Whoever pulls onto own commits merges what the base branch was until then. Other merges bring what it never was.
  const pulls = ['', 'origin/'].map((at) => `--grep=branch '${at}${branch}'`);
  const parents = await list('--merges', '--fixed-strings', ...pulls, '--format=%P');
  const pulled = parents.flatMap((names) => names.split(' ').slice(1));
  const all = await list('--first-parent', ...pulled, ...(leasedAt ? [`^${leasedAt}^@`] : []));
  const begun = new Set(await list(`--ancestry-path=${base}`));
  // Commits of somebody who pulled later lack what the work began with. Only a history written anew lacks it throughout.
  const later = all.filter((state) => begun.has(state));
  const states = (later.length > 0 ? later : all).map((state) => state.split(' ') as [string, string]);
  // What is only tried leaves nothing in the mirror.
  const env = {
    ...place.env,
    GIT_OBJECT_DIRECTORY: place.folder,
    // Quoted, or git takes a path with a colon for two.
    GIT_ALTERNATE_OBJECT_DIRECTORIES: JSON.stringify(join(place.env.GIT_DIR!, 'objects')),
  };
  const trial = { ...place, env };
  const work = await commitFiles(trial, `${head}^{tree}`, 'After', base);
  // Git would take a deleted file for another one that is like it, renamed.
  const settings = ['merge.renames=false', 'core.fsync=none'].flatMap((set) => ['-c', set]);
  const options = ['--stdin', '--name-only', '--no-messages', '--allow-unrelated-histories'];
  // All in one go, as there can be thousands.
  const merged = await askGit(trial, [...settings, 'merge-tree', ...options], {
    input: states.map(([commit]) => `${commit} ${work}\n`).join(''),
  });
  // A merge without conflicts is told by a 1 before its files.
  const clean = new Set(Array.from(merged.matchAll(/1\0([\da-f]+)\0/g), ([, files]) => files));
  return states.some(([, files]) => clean.has(files));
}

async function mergeWork(
  place: GitPlace,
  start: ReleaseStart,
  onto: string,
  work: CheckedWork,
): Promise<string> {
  const { tree, conflicts, gone } = await mergeFiles(place, onto, work);
  if (conflicts.length > 0)
    throw conflictIn(conflicts, work.title, await whatToBringFirst(place, work.base, start));
  // A host that rebases the release puts each commit on what is there, and takes what is like a deleted file for that one.
  const isPlain = gone.size === 0 && (await isPlainLine(place, start.commit, work));
  const message = `Merge the Work Order “${work.title}”`;
  return commitFiles(place, tree, message, onto, ...(isPlain ? [work.head] : []));
}

interface Merged {
  tree: string;
  conflicts: string[];
  /** The files that git didn't get to see, since one side has deleted them. */
  gone: ReadonlySet<string>;
}

/**
 * Git gets to see only what the work began with and what it ended with: on the way there, it can have added and taken out
 * what nobody has checked. Nor does it see a file that either side has deleted: it would take others like it for that one,
 * renamed, and put there what was changed in it.
 */
async function mergeFiles(place: GitPlace, onto: string, { base, head }: CheckedWork): Promise<Merged> {
  const [theirs, own] = await Promise.all([onto, head].map((end) => changedFiles(place, base, end)));
  if (theirs!.length === 0) return { tree: `${head}^{tree}`, conflicts: [], gone: new Set() };
  const changed = [...theirs!, ...own!];
  const gone = new Set(changed.flatMap(({ path, after }) => (after === null ? path : [])));
  const [from, ...to] = await Promise.all([base, onto, head].map((end) => filesWithout(place, end, gone)));
  const begun = await commitFiles(place, from!, 'Before');
  const [one, other] = await Promise.all(to.map((files) => commitFiles(place, files, 'After', begun)));
  const { tree, conflicts } = await mergeTrees(place, one!, other!);
  const kept = changed.flatMap(({ path, after }) => (after !== null && gone.has(path) ? path : []));
  return { tree, conflicts: [...kept, ...conflicts], gone };
}

async function commitFiles(
  place: GitPlace,
  files: string,
  message: string,
  ...parents: string[]
): Promise<string> {
  const args = parents.flatMap((parent) => ['-p', parent]);
  return (await askGit(place, ['commit-tree', files, ...args, '-m', message])).trim();
}

async function filesWithout(place: GitPlace, commit: string, paths: ReadonlySet<string>): Promise<string> {
  if (paths.size === 0) return `${commit}^{tree}`;
  const index = { ...place, env: { ...place.env, GIT_INDEX_FILE: join(place.folder, randomUUID()) } };
  await askGit(index, ['read-tree', commit]);
  await askGit(index, ['update-index', '--force-remove', '-z', '--stdin'], { input: [...paths].join('\0') });
  return (await askGit(index, ['write-tree'])).trim();
}

async function mergeTrees(
  place: GitPlace,
  ...sides: [string, string]
): Promise<{ tree: string; conflicts: string[] }> {
  const args = ['merge-tree', '--write-tree', '-z', '--name-only', '--no-messages', ...sides];
  const answer = await askGit(place, args).catch((error) => {
    if (error instanceof GitFailure && error.answer) return error.answer;
    throw error;
  });
  const [tree = '', ...conflicts] = answer.split('\0').filter(Boolean);
  // A file that is in a folder's way is put beside it, under a name with a commit in it.
  return { tree, conflicts: conflicts.map((path) => path.replace(/~[\da-f]{40,}$/, '')) };
}

/**
 * Whether the work's own commits can be a part of the release, by which hosts mark its pull request as merged: they begin on
 * what is released, follow one another, touch no other files than those that were checked, and lie below no other order's
 * work. What one has taken back of another's would be gone once both are merged, or rebased.
 */
async function isPlainLine(
  place: GitPlace,
  start: string,
  { base, head, otherHeads }: CheckedWork,
): Promise<boolean> {
  if (!otherHeads || !(await isPartOf(place, base, start))) return false;
  const own = new Set((await changedFiles(place, base, head)).map(({ path }) => path));
  const args = ['log', '-z', '--name-only', '--no-renames', '--format=//%P', '--ignore-missing', '--stdin'];
  const input = [head, ...[start, ...otherHeads].map((commit) => `^${commit}`)].join('\n');
  const lines = (await askGit(place, args, { input })).split(/[\0\n]+/).filter(Boolean);
  // No path begins like the lines that name a commit's parents.
  const isParents = (line: string) => line.startsWith('//');
  const beginsAtBase = lines.findLast(isParents) === `//${base}`;
  return beginsAtBase && lines.every((line) => (isParents(line) ? !line.includes(' ') : own.has(line)));
}

function conflictIn(files: string[], title: string, whatFirst: string | null): AppError {
  return new AppError(
    'conflict',
    `“${title}” conflicts with the base branch or another Work Order in ${files.slice(0, 5).join(', ')}.`,
    { reason: 'merge_conflict', files },
    whatFirst ??
      'If it was merged already, mark it as merged. Otherwise ship it by itself, or choose “Make ready again” on it and have an agent bring the branch up to date.',
  );
}

function cannotMerge(): AppError {
  return new AppError(
    'conflict',
    'Git could not merge the work.',
    { reason: 'merge_failed' },
    'Merging needs git 2.39 or newer, and a repository that holds every submitted commit.',
  );
}

/** Whoever the repository belongs to, or else the product: git refuses to commit for nobody. */
async function author(code: SiteCode): Promise<Record<string, string>> {
  const settings = await readSettings(code);
  const last = (name: string) =>
    valuesOf([...settings.owner, ...settings.repository], name)
      .at(-1)
      ?.trim();
  const name = last('user.name') || PRODUCT_NAME;
  const email = last('user.email') || `${PRODUCT_SLUG}@localhost`;
  return {
    GIT_AUTHOR_NAME: name,
    GIT_AUTHOR_EMAIL: email,
    GIT_COMMITTER_NAME: name,
    GIT_COMMITTER_EMAIL: email,
  };
}
