import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { PRODUCT_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { GitFailure, type GitOptions, runGit, runGitWith } from '../../releases/git/run-git.ts';

export type ShippedOrder = Pick<WorkOrderRow, 'id' | 'title'> & { commit: string };

/**
 * Merges the work on several orders into one commit on top of the base, without touching any file or branch. On trial
 * not even the repository's store of objects is written to.
 */
export async function mergeOrders(
  repository: string,
  base: string,
  orders: readonly ShippedOrder[],
  isTrial: boolean,
): Promise<string> {
  const aside = isTrial ? mkdtempSync(join(tmpdir(), `${PRODUCT_SLUG}-merge-`)) : null;
  try {
    const env = { ...(await author(repository)), ...(aside && (await storeAside(repository, aside))) };
    let commit = base;
    for (const order of orders) commit = await mergeOrder(repository, commit, order, { env });
    return commit;
  } finally {
    if (aside) rmSync(aside, { recursive: true, force: true });
  }
}

async function mergeOrder(
  repository: string,
  onto: string,
  { title, commit }: ShippedOrder,
  options: GitOptions,
): Promise<string> {
  const git = async (...args: string[]) => (await runGitWith(options, repository, ...args)).trim();
  let tree: string;
  try {
    tree = await git('merge-tree', '--write-tree', '--name-only', '--no-messages', onto, commit);
  } catch (error) {
    if (!(error instanceof GitFailure)) throw error;
    const [, ...files] = error.answer.trim().split('\n');
    if (files.length === 0) throw unmerged(error);
    throw new AppError(
      'conflict',
      `“${title}” conflicts with the base branch or another Work Order in ${files.slice(0, 5).join(', ')}.`,
      { reason: 'merge_conflict', files },
      'Ship it by itself, or have its agent bring the branch up to date.',
    );
  }
  return git('commit-tree', tree, '-p', onto, '-p', commit, '-m', `Merge the Work Order “${title}”`);
}

function unmerged({ isMissing }: GitFailure): AppError {
  return new AppError(
    'conflict',
    isMissing ? 'Git is not installed on this computer.' : 'Git could not merge the work.',
    { reason: 'merge_failed' },
    'Merging needs git 2.38 or newer, and a repository that holds every submitted commit.',
  );
}

/** Whoever the repository belongs to, or else the product: git refuses to commit for nobody. */
async function author(repository: string): Promise<Record<string, string>> {
  const setting = (name: string) => runGit(repository, 'config', '--get', name).catch(() => '');
  const name = (await setting('user.name')).trim() || PRODUCT_NAME;
  const email = (await setting('user.email')).trim() || `${PRODUCT_SLUG}@localhost`;
  return {
    ...{ GIT_AUTHOR_NAME: name, GIT_AUTHOR_EMAIL: email },
    ...{ GIT_COMMITTER_NAME: name, GIT_COMMITTER_EMAIL: email },
  };
}

async function storeAside(repository: string, aside: string): Promise<Record<string, string>> {
  const objects = (await runGit(repository, 'rev-parse', '--git-path', 'objects')).trim();
  return {
    GIT_OBJECT_DIRECTORY: aside,
    GIT_ALTERNATE_OBJECT_DIRECTORIES: resolve(repository, objects),
  };
}
