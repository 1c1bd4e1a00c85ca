/*
 * Puts together the answer on where an order stands: its row, its events, who holds it and the
 * work handed in for it. The order's status decides twice: which submission is shown, and whether
 * its questions are compared with the facts as they are now. Nothing is written here, so outdated
 * questions are replaced only in the answer and the stored result stays as the check left it.
 */
import { listWorkOrderEvents, workOrderEvent } from '#engine/storage/control/work-order-events.ts';
import {
  getAcceptedSubmission,
  getLatestSubmission,
  type SubmissionResult,
  type WorkOrderSubmissionRow,
} from '#engine/storage/control/work-order-submissions.ts';
import type { WorkOrderRow, WorkOrderStatus } from '#engine/storage/workspace/work-orders.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { WorkOrderSubmissionSummary } from '#shared/daemon-registry/work-order-submission.ts';
import { roomInAnswer } from '../../server/record-size.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { heldLease } from '../may-work-on.ts';
import { requireOrder } from '../require-order.ts';
import { currentReasons } from './current-reasons.ts';

/** What has become of an order in an agent's hands. */
export function readSubmission({ stores }: Stored, id: string): DaemonOutput<'workOrders.submission'> {
  const { order } = requireOrder(stores.workspace, id);
  const lease = heldLease(stores, order);
  const submission = submissionOf(stores, order);
  const fits = roomInAnswer();
  // Called for its effect alone: the order and the submission take their room first, and the
  // events share what is left. They are offered newest first and turned back into their order
  // afterwards.
  fits({ order, submission });
  return {
    workOrder: order,
    // An agent can say so much that only the latest of it fits.
    events: listWorkOrderEvents(stores.control, id).reverse().map(workOrderEvent).filter(fits).reverse(),
    lease: lease && {
      holder: lease.holder,
      tokenId: lease.token_id,
      baseCommit: lease.base_commit,
      leasedAt: lease.leased_at,
    },
    submission,
  };
}

/** The work that an order stands for, or else the latest that was handed in, refused or not. */
export function submissionOf(
  stores: ServiceContext['stores'],
  order: WorkOrderRow,
): WorkOrderSubmissionSummary | null {
  // Work refused while a check goes on must not hide the work being checked. In the other
  // statuses, such as `claimed` or `needs_input`, the agent sees its last try, even a refused one.
  const row = HANDED_IN.includes(order.status)
    ? getAcceptedSubmission(stores.control, order.id)
    : getLatestSubmission(stores.control, order.id);
  // Only a waiting owner needs questions that still hold. Elsewhere the stored reasons are given.
  const isAsked = order.status === 'needs_input';
  return (
    row && submissionSummary(row, isAsked ? (result) => currentReasons(stores, order, result) : undefined)
  );
}

const HANDED_IN: readonly WorkOrderStatus[] = [
  'submitted',
  'verifying',
  'pr_open',
  'merged',
  'verified_live',
];

/**
 * Without `reasonsIn`, the reasons are those that the check stored.
 */
export function submissionSummary(
  row: WorkOrderSubmissionRow,
  reasonsIn = ({ needsInputReasons }: SubmissionResult) => needsInputReasons,
): WorkOrderSubmissionSummary {
  // Until a result is stored, `build`, `claimAudit` and `routedToNeedsInput` are null and the
  // reasons are empty. So null means not known yet, while false means that nothing was asked.
  const result: SubmissionResult | null = row.result_json === null ? null : JSON.parse(row.result_json);
  const audit = result?.claimAudit;
  return {
    id: row.id,
    workOrderId: row.work_order_id,
    siteUid: row.site_uid,
    actor: row.actor,
    tokenId: row.token_id,
    baseCommit: row.base_commit,
    headCommit: row.head_commit,
    branchName: row.branch_name,
    changedFiles: JSON.parse(row.changed_files_json),
    outOfScope: JSON.parse(row.out_of_scope_json),
    status: row.status,
    jobId: row.job_id,
    build: result?.build ?? null,
    claimAudit: audit
      ? {
          checked: true,
          passed: audit.passed,
          verifiedCount: audit.verifiedCount,
          unverifiedCount: audit.unverifiedCount,
        }
      : null,
    routedToNeedsInput: result && result.needsInputReasons.length > 0,
    needsInputReasons: result ? reasonsIn(result) : [],
    createdAt: row.created_at,
    finishedAt: row.finished_at,
    // Some programs pass on only the beginning of a long answer, and this can be the text of whole pages.
    summary: row.summary,
  };
}
