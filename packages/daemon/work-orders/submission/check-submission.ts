import { getSiteVerification } from '#engine/storage/control/site-verification.ts';
import {
  changeSubmission,
  getSubmission,
  type SubmissionResult,
  type WorkOrderSubmissionRow,
} from '#engine/storage/control/work-order-submissions.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { setWorkOrderLeaseRecord } from '#engine/storage/workspace/work-order-claims.ts';
import {
  submitWorkOrder,
  updateWorkOrderVerification,
} from '#engine/storage/workspace/work-order-progress.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { cutText } from '#shared/cut-text.ts';
import type { BuildVerification } from '#shared/daemon-registry/build-verification.ts';
import type { CanaryVerifyResult } from '#shared/daemon-registry/outputs/live-checks.ts';
import type { WorkOrderSubmitResult } from '#shared/daemon-registry/outputs/work-orders.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { CANARY_CHECK_MESSAGES, type CanaryCheck } from '#shared/releases/canary-check-messages.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { JobHelpers } from '../../jobs/job.ts';
import { checkLivePage } from '../../live-checks/check-live-page.ts';
import { presentAddresses } from '../../sites/own-hosts.ts';
import { standingFacts, valuesOf } from '../facts-for-claims.ts';
import { handBack } from '../hand-back.ts';
import { endLease } from '../lease.ts';
import { mayLack } from '../may-lack.ts';
import { mayStayHidden } from '../may-stay-hidden.ts';
import { changedFiles } from '../repository/submitted-change.ts';
import { requireOrder } from '../require-order.ts';
import { isTarget } from '../targets.ts';
import { type ChangeToCheck, changeToCheck } from './change-to-check.ts';
import { auditWork } from './claims/audit-work.ts';
import { claimDoubts } from './claims/claim-doubts.ts';
import { groundsOf } from './claims/grounds.ts';
import { lookBefore } from './look-before.ts';
import { standingPages } from './standing-pages.ts';
import { verifyBuild } from './verify-build.ts';

export interface SubmissionCheck {
  submissionId: string;
  prUrl: string | null;
  /** Where the change can be seen before it is live. */
  canaryUrl: string | null;
}

/** The job that holds a submission against everything that can be known of it, and moves its order on. */
export async function checkSubmission(
  { submissionId, prUrl, canaryUrl }: SubmissionCheck,
  helpers: JobHelpers,
): Promise<WorkOrderSubmitResult> {
  const { stores, stopping } = helpers.service;
  const { control, workspace } = stores;
  const submission = waiting(getSubmission(control, submissionId));
  const { order, site } = requireOrder(workspace, submission.work_order_id);
  changeSubmission(control, submissionId, { status: 'running' });
  submitWorkOrder(workspace, order.id, {
    branchName: submission.branch_name,
    commitSha: submission.head_commit,
    prUrl,
    status: 'verifying',
  });
  try {
    const found = await examine(submission, order, site, canaryUrl, helpers);
    helpers.safePoint();
    return settle(submission, found, helpers);
  } catch (error) {
    // A service that stops goes on with the check when it runs again.
    if (!stopping.aborted && getSubmission(control, submissionId)?.status === 'running') {
      const status = helpers.signal.aborted ? 'cancelled' : 'failed';
      changeSubmission(control, submissionId, { status, finishedAt: isoUtcNow() });
      handBack(stores, requireOrder(workspace, order.id).order);
    }
    throw error;
  }
}

interface Found extends Required<Omit<SubmissionResult, 'canaryUrl'>> {
  canaryResult: CanaryVerifyResult | null;
  conflict: ChangeToCheck['conflict'];
}

async function examine(
  { base_commit: base, head_commit: head, summary, token_id: agent }: WorkOrderSubmissionRow,
  order: WorkOrderRow,
  site: SiteRow,
  canaryUrl: string | null,
  helpers: JobHelpers,
): Promise<Found> {
  const { service, progress, signal } = helpers;
  const { control, workspace } = service.stores;
  const settings = getSiteVerification(control, site.site_uid);
  progress({ done: 0, total: 3, label: 'Checking the build' });
  const work = base && head ? { title: order.title, base, head, leasedAt: order.base_commit } : null;
  const [{ before, saidBefore }, pages] = await Promise.all([
    lookBefore(service, site, order, signal),
    work ? [] : standingPages(service, site, order, signal),
  ]);
  const change = work && (await changeToCheck(service, site, work));
  const build = await verifyBuild(site, settings, change && { ...change, submitted: head! }, helpers);

  progress({ done: 1, label: 'Checking the claims' });
  const toAudit = change
    ? { mirror: change.mirror.folder, files: await changedFiles(change.mirror, change.base, change.head) }
    : { summary: summary ?? '', pages };
  const grounds = groundsOf(service.stores, order, site);
  const saved = valuesOf(standingFacts(workspace, site.site_uid));
  const [checked] = await auditWork([{ work: toAudit, grounds }], signal);
  const { factsToSave, questions, ...claimAudit } = checked!;
  const askedFrom = Object.fromEntries(
    Object.keys(factsToSave).map((key) => [
      key,
      { saved: saved[key] ?? null, other: grounds.asked?.[key] ?? null },
    ]),
  );

  progress({ done: 2, label: 'Looking at the preview' });
  // A page can lead or refer to anybody, with what the agent wrote into its address.
  const mayAsk = agent === null ? undefined : presentAddresses(workspace, site);
  const preview = canaryUrl && {
    url: canaryUrl,
    siteUrl: site.url,
    // Some hand in the live page itself.
    mayBeHidden: !isTarget(site, order, canaryUrl) || mayStayHidden(workspace, order, canaryUrl),
    mayLeadOn: order.kind === 'consolidation_redirect',
    mayLack: mayLack(order, before),
    mayAsk,
  };
  const seen = preview && (await checkLivePage(service, preview, signal));
  const canaryResult = seen ? { ...seen, scheduledInspectionId: null, scheduledInspectionDueAt: null } : null;
  const conflict = change?.conflict ?? null;
  const needsInputReasons = [
    ...(conflict ? [`${conflict.text} Bring the branch up to date, then submit it again.`] : []),
    ...buildDoubts(build, change?.bringFirst ?? null),
    ...claimDoubts({ findings: claimAudit.findings, questions }),
    ...previewDoubts(canaryResult),
  ];
  progress({ done: 3 });
  return {
    before,
    saidBefore,
    build,
    claimAudit,
    factsToSave,
    askedFrom,
    canaryResult,
    conflict,
    needsInputReasons,
  };
}

/** Whoever has doubts asks the owner. What nobody could check goes on, marked as such. */
function settle(
  submission: WorkOrderSubmissionRow,
  { canaryResult, conflict, ...found }: Found,
  { service: { stores } }: JobHelpers,
): WorkOrderSubmitResult {
  const { control, workspace } = stores;
  const { build, claimAudit, needsInputReasons } = found;
  const orderId = submission.work_order_id;
  const routedToNeedsInput = needsInputReasons.length > 0;
  const move = () =>
    updateWorkOrderVerification(workspace, orderId, {
      status: routedToNeedsInput ? 'needs_input' : 'pr_open',
      claimAuditJson: claimAudit,
      canaryResultJson: canaryResult,
    });
  // First what was found: should the service end once the order has moved on, nothing of it is lost.
  changeSubmission(control, submission.id, {
    status: 'running',
    result: { ...found, ...(canaryResult && { canaryUrl: canaryResult.url }) },
  });
  // Brought up to date, the branch has what the owner committed since. Unpushed, that would pass for the agent's work.
  if (conflict && !conflict.start.isPushed) {
    const { lease_token_id: tokenId } = requireOrder(workspace, orderId).order;
    setWorkOrderLeaseRecord(workspace, orderId, { tokenId, baseCommit: conflict.start.commit });
  }
  // The agent has done its part, and the next word is the owner's.
  const order = routedToNeedsInput ? move() : endLease(stores, orderId, move);
  changeSubmission(control, submission.id, { status: 'finished', finishedAt: isoUtcNow() });
  return {
    // Jobs are listed with their results, so the long texts stay in the order.
    workOrder: { ...order, brief_md: cutText(order.brief_md, 1_000), facts_snapshot_json: '{}' },
    buildResult: build,
    claimAudit,
    canaryResult,
    routedToNeedsInput,
  };
}

function buildDoubts({ outcome, ci, local }: BuildVerification, bringFirst: string | null): string[] {
  if (outcome !== 'failed') return [];
  const failing = ci?.failing ?? [];
  if (failing.length > 0) return [`The build failed on GitHub: ${failing.join(', ')}.`];
  const script = local?.scripts.find((each) => each.outcome === 'failed');
  const why = script?.timedOut ? 'took longer than the time limit' : 'failed';
  const reason = (!script?.timedOut && script?.reason) || `The script "${script?.name}" ${why}.`;
  return [bringFirst ? `${reason} ${bringFirst}` : reason];
}

function previewDoubts(canary: CanaryVerifyResult | null): string[] {
  const failed = canary?.checks.filter(({ passed }) => !passed) ?? [];
  return failed.map(({ name }) => `Preview: ${CANARY_CHECK_MESSAGES[name as CanaryCheck]}`);
}

/** It may have been taken back, or submitted again, while the job waited. */
function waiting(submission: WorkOrderSubmissionRow | null): WorkOrderSubmissionRow {
  if (submission && ['queued', 'running'].includes(submission.status)) return submission;
  throw new AppError('conflict', 'This submission no longer counts, so it was not checked.');
}
