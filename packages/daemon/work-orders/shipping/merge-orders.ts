import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, posix } from 'node:path';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { PRODUCT_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { GitFailure } from '../../repositories/git-failure.ts';
import { askGit, type GitPlace } from '../../repositories/git-process.ts';
import { readSettings, valuesOf } from '../../repositories/git-settings.ts';
import type { SiteCode } from '../../repositories/site-code.ts';
import { exportTree } from '../submission/build/export-tree.ts';

export type ShippedOrder = Pick<WorkOrderRow, 'id' | 'title'> & { commit: string };

/** The work on several orders as one commit on top of the base. No branch of the mirror leads to it. */
export async function mergeOrders(
  mirror: GitPlace,
  code: SiteCode,
  base: string,
  orders: readonly ShippedOrder[],
): Promise<string> {
  using opened = new DisposableStack();
  const tree = mkdtempSync(join(tmpdir(), `${PRODUCT_SLUG}-merge-`));
  opened.defer(() => rmSync(tree, { recursive: true, force: true, maxRetries: 3 }));
  // They tell which files are merged line by line, and in which way.
  await exportTree(mirror, base, tree, (path) => posix.basename(path) === '.gitattributes');
  const env = { ...mirror.env, ...(await author(code)), GIT_WORK_TREE: tree };
  let commit = base;
  for (const order of orders) commit = await mergeOrder({ ...mirror, folder: tree, env }, commit, order);
  return commit;
}

async function mergeOrder(place: GitPlace, onto: string, { title, commit }: ShippedOrder): Promise<string> {
  const git = async (...args: string[]) => (await askGit(place, args)).trim();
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
      'Ship it by itself, or choose “Make ready again” on it and have an agent bring the branch up to date.',
    );
  }
  return git('commit-tree', tree, '-p', onto, '-p', commit, '-m', `Merge the Work Order “${title}”`);
}

function unmerged(failure: GitFailure): AppError {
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
