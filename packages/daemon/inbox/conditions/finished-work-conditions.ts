import { all } from '#engine/storage/query.ts';
import { getRelease } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { OWNER_CALLER } from '#shared/daemon-registry/daemon-methods.ts';
import { DAY_MS } from '#shared/durations.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { remembered } from '#shared/remembered.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import { liveReleases } from '../../releases/live-releases.ts';
import { type FactValues, factsForClaims } from '../../work-orders/facts-for-claims.ts';
import { outdatedPrice } from '../../work-orders/outdated-price.ts';

/** Nobody remembers for longer when a change went live, and some owners have hundreds that they never confirmed. */
const TOLD_FOR_MS = 90 * DAY_MS;

type FinishedWork = Pick<
  WorkOrderRow,
  | 'id'
  | 'site_uid'
  | 'title'
  | 'status'
  | 'pr_url'
  | 'release_id'
  | 'claim_audit_json'
  | 'facts_snapshot_json'
>;

/** What agents have finished, where the next step is the owner's: nothing goes live by itself. */
export function finishedWorkConditions(
  workspace: WorkspaceStore,
  sites: ReadonlyMap<string, SiteRow>,
): Condition[] {
  const finished = all<FinishedWork>(
    workspace.db,
    `SELECT id, site_uid, title, status, pr_url, release_id, claim_audit_json, facts_snapshot_json FROM work_orders
     WHERE status = 'pr_open' OR (status = 'merged' AND updated_at >= :since) ORDER BY id`,
    { since: isoUtcNow(new Date(Date.now() - TOLD_FOR_MS)) },
  );
  const isLive = liveReleases(workspace);
  const factsOf = remembered((siteUid: string) => factsForClaims(workspace, siteUid, OWNER_CALLER));
  return finished.flatMap((order) => {
    const { id, site_uid, status, release_id: releaseId } = order;
    const site = sites.get(site_uid);
    // It may have been accepted from git, or confirmed for another order that was merged as the same commit.
    const release = releaseId === null ? null : getRelease(workspace, releaseId);
    if (!site || (status === 'merged' && release && isLive(release))) return [];
    return condition(site, {
      // The key of the order's other entries, so that it never has two.
      id: `wo:${id}`,
      kind: 'work_order_review',
      severity: 'medium',
      ...(status === 'merged' ? toConfirm(order) : toMerge(order, site, factsOf(site_uid))),
      occurrence: status,
      focus: inboxFocus.workOrder(id),
    });
  });
}

function toMerge(order: FinishedWork, { repo_path: repository }: SiteRow, facts: FactValues) {
  const { title, pr_url: prUrl } = order;
  const outdated = outdatedPrice(order, facts);
  if (outdated) return { title: `Out of date: ${title}`, detail: outdated };
  return repository !== null || prUrl !== null
    ? {
        title: `Ready to merge: ${title}`,
        detail: 'An agent has finished the work. Review and merge it, then mark the Work Order as merged.',
      }
    : {
        title: `Ready to go live: ${title}`,
        detail:
          'An agent has finished the work. Review it and put it live, then mark the Work Order as merged.',
      };
}

function toConfirm({ title }: FinishedWork) {
  return {
    title: `Merged, but not confirmed as live: ${title}`,
    detail:
      'Once the change is on the live site, enter the day in the verification trail. Until then it is neither measured nor reported.',
  };
}
