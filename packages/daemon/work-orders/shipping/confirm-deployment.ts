import { getRelease, moveRelease, type ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import {
  addWorkOrderEvidence,
  listWorkOrderEvidence,
} from '#engine/storage/workspace/work-order-evidence.ts';
import { updateWorkOrderVerification } from '#engine/storage/workspace/work-order-progress.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { addDays } from '#shared/calendar-day.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { ConfirmDeploymentInput, ConfirmDeploymentResult } from '#shared/releases/verification-trail.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { withVerdict } from '../../releases/manage-release.ts';
import type { Stored } from '../../service-context.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { requireOrder } from '../require-order.ts';
import { deploymentOf } from '../trail/live-pages.ts';
import { releaseOf } from './mark-merged.ts';
import { releaseLabelOf } from './release-label.ts';

/** From the day that a change went live, nothing else should touch its pages for so long. */
const FREEZE_DAYS = 14;

/** Records the day on which a merged change went live. Its figures are measured from then on. */
export function confirmDeployment(
  { stores }: Stored,
  { siteUid, workOrderId, releaseId, commitSha, date }: ConfirmDeploymentInput,
): ConfirmDeploymentResult {
  const { workspace } = stores;
  return joinWrites(workspace.db, () => {
    const { order, site } = requireOrder(workspace, workOrderId);
    if (site.site_uid !== siteUid) throw outdated();
    if (order.status !== 'merged') {
      throw new AppError('conflict', 'Only a merged Work Order can have gone live.', {
        status: order.status,
      });
    }
    // What the owner saw may have changed since.
    const isOther = order.commit_sha !== null && commitSha !== null && order.commit_sha !== commitSha;
    const evidence = listWorkOrderEvidence(workspace, siteUid);
    const isConfirmed = (id: number | null) => deploymentOf({ release_id: id }, evidence) !== null;
    if (order.release_id !== releaseId || isOther || isConfirmed(releaseId)) throw outdated();
    if (date > dayOfSite(site, new Date())) {
      throw new AppError('invalid_input', 'The day that the change went live is still to come.', {
        field: 'date',
      });
    }
    const id = releaseId ?? releaseFor(workspace, site, order, date);
    // It went live with another order, merged as the same commit, whose day and live pages are known.
    if (isConfirmed(id)) return { releaseId: id };
    const release = moved(workspace, id, date);
    addWorkOrderEvidence(workspace, {
      siteUid,
      workOrderId,
      kind: 'deployment',
      releaseId: release.id,
      now: isoUtcNow(),
      commitSha: commitSha ?? order.commit_sha,
      evidence: { date },
    });
    withVerdict(stores, site, release);
    return { releaseId: release.id };
  });
}

/** A new one, or that of another order which was merged as the same commit. */
function releaseFor(workspace: WorkspaceStore, site: SiteRow, order: WorkOrderRow, date: string): number {
  const { id } = releaseOf(workspace, site, order, {
    label: releaseLabelOf([order]),
    commitSha: order.commit_sha,
    releaseDate: date,
    postCrawlReadDate: addDays(date, FREEZE_DAYS),
  });
  updateWorkOrderVerification(workspace, order.id, { releaseId: id });
  return id;
}

/** The day of a merge or a commit is a guess at when it went live. Once somebody has judged a release, its day stays. */
function moved(workspace: WorkspaceStore, releaseId: number, date: string): ReleaseRow {
  const release = getRelease(workspace, releaseId)!;
  const isGuess = ['pr_merge', 'git_sync'].includes(release.detection_source);
  if (!isGuess || release.verdict !== null) return release;
  const { freeze_active: isFrozen, post_crawl_read_date: end } = release;
  const needed = addDays(date, FREEZE_DAYS);
  return moveRelease(workspace, releaseId, date, isFrozen && end !== null && end < needed ? needed : end)!;
}

function outdated(): AppError {
  return new AppError(
    'conflict',
    'The Work Order has changed since it was read.',
    { reason: 'outdated' },
    'Refresh the trail, then confirm the deployment again.',
  );
}
