import {
  addToRelease,
  getRelease,
  listReleases,
  type ReleaseRow,
  releasePages,
} from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { markWorkOrderMerged } from '#engine/storage/workspace/work-order-progress.ts';
import {
  getWorkOrder,
  type WorkOrderRow,
  type WorkOrderStatus,
} from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { logRelease, type WrittenRelease } from '../../releases/log-release.ts';
import type { ServiceContext } from '../../service-context.ts';
import { endLease } from '../lease.ts';
import { commitNamed, isSameCommit, pullRequestAddress } from '../named-work.ts';
import { requireOrder } from '../require-order.ts';
import { stopSubmission } from '../submission/stop-submission.ts';
import { targetAddress, targetsOf } from '../targets.ts';
import { mergedCommit } from './merged-commit.ts';
import { isCalledByMerge, releaseLabelOf } from './release-label.ts';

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
            label: releaseLabel?.trim() || releaseLabelOf([order]),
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
  const same = releaseOfCommit(workspace, site, written.commitSha, pages);
  if (same) {
    const ids: string[] = JSON.parse(same.issues_json);
    const orders = ids.flatMap((id) => getWorkOrder(workspace, id) ?? []);
    const isNamedByOwner = same.label !== releaseLabelOf(orders) && !isCalledByMerge(same.label, order);
    const label = isNamedByOwner ? same.label : releaseLabelOf([...orders, order]);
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

/**
 * The release that a commit has already: accepted from git by the owner, or logged for an order merged with this one. Once
 * it is signed off, its verdict speaks of no other work.
 */
function releaseOfCommit(
  workspace: WorkspaceStore,
  { site_uid: siteUid }: SiteRow,
  commitSha: string | null,
  pages: readonly string[],
): ReleaseRow | undefined {
  const releases = listReleases(workspace, siteUid).filter(
    ({ commit_sha: commit, verdict }) =>
      verdict === null && commitSha !== null && commit !== null && isSameCommit(commit, commitSha),
  );
  // What the owner accepted keeps its pages, and is measured by them alone.
  const accepted = releases.find(
    (release) =>
      release.detection_source === 'git_sync' &&
      pages.length > 0 &&
      pages.every((page) => releasePages(release).includes(page)),
  );
  return accepted ?? releases.find((release) => release.detection_source === 'pr_merge');
}
