import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { GitPlace } from '../../repositories/git-process.ts';
import type { ServiceContext } from '../../service-context.ts';
import type { Released } from '../repository/merge-orders.ts';
import { changedFiles } from '../repository/submitted-change.ts';
import { auditWork } from '../submission/claims/audit-work.ts';
import { claimDoubts } from '../submission/claims/claim-doubts.ts';
import { groundsOf } from '../submission/claims/grounds.ts';

/**
 * Refuses a release that would say what the facts of now don't back. They, and what the pages said before, can have changed
 * since the work was checked.
 */
export async function assertClaimsStand(
  { stores, stopping }: ServiceContext,
  site: SiteRow,
  mirror: GitPlace,
  works: readonly Released<{ order: WorkOrderRow }>[],
): Promise<void> {
  const audits = await auditWork(
    await Promise.all(
      works.map(async ({ order, before, after }) => ({
        work: { mirror: mirror.folder, files: await changedFiles(mirror, before, after) },
        grounds: groundsOf(stores, order, site),
      })),
    ),
    stopping,
  );
  const doubted = works.flatMap(({ order }, at) => {
    const doubts = claimDoubts(audits[at]!);
    return doubts.length > 0 ? [{ id: order.id, text: `“${order.title}”: ${doubts.join(' ')}` }] : [];
  });
  if (doubted.length === 0) return;
  throw new AppError(
    'conflict',
    `The release would say what no verified fact backs now. ${doubted.map(({ text }) => text).join(' ')}`,
    { reason: 'claims_doubted', ids: doubted.map(({ id }) => id) },
    'If a fact has ended or is wrong, bring it up to date, then ship the release again. Otherwise choose “Make ready again” on the Work Order, and have an agent correct the words.',
  );
}
