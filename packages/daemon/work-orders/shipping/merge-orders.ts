import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, posix } from 'node:path';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { PRODUCT_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { GitFailure } from '../../repositories/git-failure.ts';
import type { GitPlace } from '../../repositories/git-process.ts';
import { readSettings, valuesOf } from '../../repositories/git-settings.ts';
import { runGit } from '../../repositories/run-git.ts';
import type { SiteCode } from '../../repositories/site-code.ts';
import { exportTree } from '../submission/build/export-tree.ts';

export type ShippedOrder = Pick<WorkOrderRow, 'id' | 'title'> & { commit: string };

/** Makes one commit of the work on several orders, on top of the base, and answers it. No branch leads to it. */
export async function mergeOrders(
  mirror: GitPlace,
  code: SiteCode,
  base: string,
  orders: readonly ShippedOrder[],
): Promise<string> {
  const tree = mkdtempSync(join(tmpdir(), `${PRODUCT_SLUG}-merge-`));
  try {
    // They tell which files are merged line by line, and in which way.
    await exportTree(mirror, base, tree, (path) => posix.basename(path) === '.gitattributes');
    const env = { ...mirror.env, ...(await author(code)), GIT_WORK_TREE: tree };
    let commit = base;
    for (const order of orders) commit = await mergeOrder({ ...mirror, folder: tree, env }, commit, order);
    return commit;
  } finally {
    rmSync(tree, { recursive: true, force: true, maxRetries: 3 });
  }
}

async function mergeOrder(place: GitPlace, onto: string, { title, commit }: ShippedOrder): Promise<string> {
  let tree: string;
  try {
    tree = await runGit(
      place,
      ...['merge-tree', '--write-tree', '--name-only', '--no-messages', onto, commit],
    );
  } catch (error) {
    if (!(error instanceof GitFailure && error.isNo)) throw error;
    const [, ...files] = error.answer.trim().split('\n');
    throw files.length === 0 ? unmerged() : conflicting(title, files);
  }
  const message = `Merge the Work Order “${title}”`;
  return (await runGit(place, 'commit-tree', tree.trim(), '-p', onto, '-p', commit, '-m', message)).trim();
}

function conflicting(title: string, files: string[]): AppError {
  return new AppError(
    'conflict',
    `“${title}” conflicts with the base branch or another Work Order in ${files.slice(0, 5).join(', ')}.`,
    { reason: 'merge_conflict', files },
    'Ship it by itself, or choose “Make ready again” on it and have an agent bring the branch up to date.',
  );
}

function unmerged(): AppError {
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
