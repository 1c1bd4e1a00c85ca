import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { Turns } from '../../jobs/turns.ts';
import type { GitPlace } from '../../repositories/git-process.ts';
import type { ServiceContext } from '../../service-context.ts';
import { changedFiles } from '../repository/submitted-change.ts';
import { auditWork } from '../submission/claims/audit-work.ts';
import { claimDoubts } from '../submission/claims/claim-doubts.ts';
import { groundsOf } from '../submission/claims/grounds.ts';
import type { Released } from './merge-orders.ts';

/** Each can take 1.5 GB of memory. */
const MOST_AT_ONCE = 3;
const audits = new Turns();

/**
 * Refuses a release that would say what the facts of now don't back. They, and what the pages said before, can have changed
 * since the work was checked.
 */
export async function assertClaimsStand(
  { stores: { workspace }, stopping }: ServiceContext,
  site: SiteRow,
  mirror: GitPlace,
  works: readonly Released<{ order: WorkOrderRow }>[],
): Promise<void> {
  const doubtsOf = async ({ order, before, after }: Released<{ order: WorkOrderRow }>) => {
    const work = { mirror: mirror.folder, files: await changedFiles(mirror, before, after) };
    const doubts = claimDoubts(await auditWork(work, groundsOf(workspace, order, site), stopping));
    return doubts.length > 0 ? [{ id: order.id, text: `“${order.title}”: ${doubts.join(' ')}` }] : [];
  };
  const found = await Promise.all(
    works.map((work) => audits.take({ audit: MOST_AT_ONCE }, () => doubtsOf(work))),
  );
  const doubted = found.flat();
  if (doubted.length === 0) return;
  throw new AppError(
    'conflict',
    `The release would say what no verified fact backs now. ${doubted.map(({ text }) => text).join(' ')}`,
    { reason: 'claims_doubted', ids: doubted.map(({ id }) => id) },
    'If a fact has ended or is wrong, bring it up to date, then ship the release again. Otherwise choose “Make ready again” on the Work Order, and have an agent correct the words.',
  );
}
