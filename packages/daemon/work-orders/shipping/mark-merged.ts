import {
  addToRelease,
  getRelease,
  listReleases,
  type ReleaseRow,
} from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { markWorkOrderMerged } from '#engine/storage/workspace/work-order-progress.ts';
import {
  getWorkOrder,
  type WorkOrderRow,
  type WorkOrderStatus,
} from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { cutText } from '#shared/cut-text.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { liveReleases } from '../../releases/live-releases.ts';
import { LONGEST_LABEL, logRelease, type WrittenRelease } from '../../releases/log-release.ts';
import type { ServiceContext } from '../../service-context.ts';
import { endLease } from '../lease.ts';
import { commitNamed, isSameCommit, pullRequestAddress } from '../named-work.ts';
import { requireOrder } from '../require-order.ts';
import { stopSubmission } from '../submission/stop-submission.ts';
import { targetAddress, targetsOf } from '../targets.ts';
import { mergedCommit } from './merged-commit.ts';
import { releaseLabelOf } from './release-label.ts';

const MERGEABLE: readonly WorkOrderStatus[] = ['pr_open', 'verifying', 'submitted'];

/** Records that the owner merged the work, and the release that it goes live with. */
export async function markMerged(
  service: ServiceContext,
  input: DaemonInput<'workOrders.markMerged'>,
): Promise<DaemonOutput<'workOrders.markMerged'>> {
  const { workspace } = service.stores;
  const { id, createRelease, releaseLabel } = input;
  const prUrl = input.prUrl?.trim() ? pullRequestAddress(input.prUrl) : null;
  const { site } = mergeable(workspace, id);
  const commitSha = commitNamed(input.commitSha) ?? (prUrl && (await mergedCommit(service, site, prUrl)));

  // Others may have done something with the order while GitHub was asked.
  const { order } = mergeable(workspace, id);
  const workOrder = endLease(service.stores, id, () => {
    const release =
      createRelease && order.release_id === null
        ? releaseOf(workspace, site, order, {
            label: releaseLabel?.trim() || cutText(order.title, LONGEST_LABEL),
            commitSha,
          })
        : null;
    return markWorkOrderMerged(workspace, id, { commitSha, prUrl, releaseId: release?.id });
  });
  stopSubmission(service, id);
  const release = workOrder.release_id === null ? null : getRelease(workspace, workOrder.release_id);
  return { workOrder, release };
}

function mergeable(workspace: WorkspaceStore, id: string) {
  const found = requireOrder(workspace, id);
  const { status } = found.order;
  if (MERGEABLE.includes(status)) return found;
  throw new AppError(
    'conflict',
    'Only a submitted Work Order can be marked as merged.',
    { id, status },
    'Refresh to see how far the Work Order is.',
  );
}

/** Orders that were merged as one commit go live together, so they share one release. */
export function releaseOf(
  workspace: WorkspaceStore,
  site: SiteRow,
  order: WorkOrderRow,
  written: WrittenRelease & { commitSha: string | null },
): ReleaseRow {
  const pages = targetsOf(order).flatMap((target) => {
    const address = targetAddress(site, target);
    return address === null ? [] : (parsePageUrl(address)?.path ?? []);
  });
  const isLive = liveReleases(workspace);
  const same = listReleases(workspace, site.site_uid).find(
    (release) =>
      written.commitSha !== null &&
      release.commit_sha !== null &&
      isSameCommit(release.commit_sha, written.commitSha) &&
      release.detection_source === 'pr_merge' &&
      !isLive(release),
  );
  if (same) {
    const ids: string[] = JSON.parse(same.issues_json);
    const titles = ids.flatMap((id) => getWorkOrder(workspace, id)?.title ?? []);
    // The owner can have called it something else.
    const label =
      same.label === releaseLabelOf(titles) ? releaseLabelOf([...titles, order.title]) : same.label;
    addToRelease(workspace, same, { workOrderId: order.id, pages, label });
    return same;
  }
  return logRelease(workspace, site, {
    ...written,
    detectionSource: 'pr_merge',
    issues: [order.id],
    affectedPrefixes: pages,
  });
}
