import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, posix } from 'node:path';
import { PRODUCT_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { GitFailure } from '../../repositories/git-failure.ts';
import { askGit, type GitPlace } from '../../repositories/git-process.ts';
import { readSettings, valuesOf } from '../../repositories/git-settings.ts';
import type { SiteCode } from '../../repositories/site-code.ts';
import { exportTree } from '../submission/build/export-tree.ts';

/** What was checked of the work on an order: the files that it changes from one commit to the other. */
export interface CheckedWork {
  title: string;
  base: string;
  head: string;
}

/**
 * Merges what was checked of several orders, one after the other, onto a commit. No branch of the mirror leads to the merge
 * that this ends with. The work's own commits are its parents, as with every merge, but take no part in it: on the way
 * there, they can have added and taken out what nobody has checked.
 */
export async function mergeOrders(
  mirror: GitPlace,
  code: SiteCode,
  onto: string,
  works: readonly CheckedWork[],
): Promise<string> {
  using opened = new DisposableStack();
  const folder = mkdtempSync(join(tmpdir(), `${PRODUCT_SLUG}-merge-`));
  opened.defer(() => rmSync(folder, { recursive: true, force: true, maxRetries: 3 }));
  // They tell which files are merged line by line, and in which way.
  await exportTree(mirror, onto, folder, (path) => posix.basename(path) === '.gitattributes');
  const env = { ...mirror.env, ...(await author(code)), GIT_WORK_TREE: folder };
  const git = async (...args: string[]) => (await askGit({ ...mirror, folder, env }, args)).trim();
  const commit = (tree: string, message: string, ...parents: string[]) =>
    git('commit-tree', tree, ...parents.flatMap((parent) => ['-p', parent]), '-m', message);
  // The same files with two histories: the one that git merges by, and the one that is released.
  let [checked, merged] = [onto, onto];
  for (const { title, base, head } of works) {
    try {
      const change = await commit(`${head}^{tree}`, title, base);
      const how = ['--write-tree', '-z', '--name-only', '--no-messages'];
      const [tree = ''] = (await git('merge-tree', ...how, checked, change)).split('\0');
      checked = await commit(tree, title, checked, change);
      merged = await commit(tree, `Merge the Work Order “${title}”`, merged, head);
    } catch (error) {
      throw error instanceof GitFailure ? unmerged(title, error) : error;
    }
  }
  return merged;
}

function unmerged(title: string, failure: GitFailure): AppError {
  const [, ...files] = failure.answer.split('\0').filter(Boolean);
  if (files.length > 0) {
    return new AppError(
      'conflict',
      `“${title}” conflicts with the base branch or another Work Order in ${files.slice(0, 5).join(', ')}.`,
      { reason: 'merge_conflict', files },
      'If it was merged already, mark it as merged. Otherwise ship it by itself, or choose “Make ready again” on it and have an agent bring the branch up to date.',
    );
  }
  if (failure.said.includes('unrelated histories')) {
    return new AppError(
      'conflict',
      `The base branch has nothing in common with “${title}”.`,
      { reason: 'unrelated' },
      'If the repository is pushed to a new place, push the base branch there first. Otherwise choose “Make ready again” on the Work Order, and have an agent begin from the base branch.',
    );
  }
  if (!failure.isNo) return failure;
  return new AppError(
    'conflict',
    'Git could not merge the work.',
    { reason: 'merge_failed' },
    'Merging needs git 2.38 or newer, and a repository that holds every submitted commit.',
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
