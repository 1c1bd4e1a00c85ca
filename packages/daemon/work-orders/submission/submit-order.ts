import { getSiteVerification } from '#engine/storage/control/site-verification.ts';
import {
  addSubmission,
  changeSubmission,
  getLatestSubmission,
  getSubmission,
  type SubmissionResult,
  type WorkOrderSubmissionRow,
} from '#engine/storage/control/work-order-submissions.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { assertSubmittable, submitWorkOrder } from '#engine/storage/workspace/work-order-progress.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { actorOf, type Caller } from '../../caller.ts';
import { codeOf } from '../../repositories/note-code.ts';
import { assertShortEnough } from '../../server/record-size.ts';
import type { ServiceContext } from '../../service-context.ts';
import { logEvent } from '../log-event.ts';
import { assertMayWorkOn } from '../may-work-on.ts';
import { commitNamed, pullRequestAddress } from '../named-work.ts';
import { baseOfWork } from '../repository/base-branch.ts';
import { outsideScope } from '../repository/scope.ts';
import {
  assertOriginHeard,
  findChange,
  type SubmittedChange,
  withoutOthersWork,
} from '../repository/submitted-change.ts';
import { requireOrder } from '../require-order.ts';
import { assertPreviewOnSite } from './agents-preview.ts';
import { assertHoldsNoToken, assertSaysNoToken } from './held-tokens.ts';
import { submissionSummary } from './read-submission.ts';
import { stopSubmission } from './stop-submission.ts';

type Input = DaemonInput<'workOrders.submit'>;

/** In characters. The names of some ten thousand files have room in it, and in an answer. */
const LONGEST_FILE_LIST = 1_000_000;

interface Handed {
  change: SubmittedChange | null;
  outOfScope: string[];
}

/**
 * Takes the work on an order in, and starts its check. Work outside the order's scope is refused and kept on record. The
 * owner, who names no work, has what was handed in last checked once more.
 */
export async function submitOrder(
  service: ServiceContext,
  request: Input,
  caller: Caller,
): Promise<DaemonOutput<'workOrders.submit'>> {
  const { stores, jobs } = service;
  const { id, branchName, commitSha } = request;
  const namesWork = [branchName, commitSha, request.summary].some((text) => text?.trim());
  const earlier = caller.role === 'owner' && !namesWork ? getLatestSubmission(stores.control, id) : null;
  const input = earlier ? { ...sameWork(earlier), ...request } : request;
  const summary = input.summary?.trim() || null;
  assertShortEnough({ summary }, 'The summary');
  assertSaysNoToken(stores.control, summary);
  if (caller.role !== 'owner') assertPreviewOnSite(stores.workspace, input);
  const prUrl = input.prUrl ? pullRequestAddress(input.prUrl) : null;
  const { change, outOfScope } = await readWork(service, mayBeSubmitted(stores, id, caller), input);
  if (!change && !summary) throw noText();

  // Others may have done something with the order while its repository was read.
  const { order } = mayBeSubmitted(stores, id, caller);
  const submission = {
    workOrderId: id,
    siteUid: order.site_uid,
    // It stays the work of its agent, who may go on with it.
    tokenId: earlier ? earlier.token_id : caller.role === 'owner' ? null : caller.profileId,
    actor: earlier?.actor ?? actorOf(caller),
    baseCommit: change?.base ?? null,
    headCommit: change?.head ?? null,
    branchName: change?.branch ?? earlier?.branch_name ?? null,
    summary,
    changedFiles: change?.files.map(({ path }) => path) ?? [],
    outOfScope,
    now: isoUtcNow(),
  };
  if (outOfScope.length > 0) {
    addSubmission(stores.control, { ...submission, status: 'refused' });
    throw refused(outOfScope);
  }
  stopSubmission(service, id);
  const { started, row } = joinWrites(stores.control.db, () => {
    const added = addSubmission(stores.control, { ...submission, status: 'queued' });
    const payload = {
      submissionId: added.id,
      prUrl,
      canaryUrl: input.skipCanary ? null : input.canaryUrl?.trim() || null,
    };
    const job = jobs.start('work_order_submit', {
      payload,
      actor: actorOf(caller),
      siteUid: order.site_uid,
    });
    const body = submission.headCommit === null ? {} : { commitSha: submission.headCommit };
    logEvent(stores, order, actorOf(caller), 'submit', body);
    return {
      started: job,
      row: changeSubmission(stores.control, added.id, { status: 'queued', jobId: job.job.id })!,
    };
  });
  // Should the service end here, the job does it when it begins.
  const workOrder = submitWorkOrder(stores.workspace, id, {
    branchName: submission.branchName,
    commitSha: submission.headCommit,
    prUrl,
    claimAuditJson: null,
    canaryResultJson: null,
  });
  const answer = { ...started, workOrder, submission: submissionSummary(row) };
  if (input.async !== false) return answer;
  const finished = await jobs.finished(started);
  return {
    ...finished,
    workOrder: requireOrder(stores.workspace, id).order,
    submission: submissionSummary(getSubmission(stores.control, row.id) ?? row),
  };
}

/** The branch may have moved on since, so the commit alone says what it was. */
function sameWork({ head_commit, summary, result_json }: WorkOrderSubmissionRow): Partial<Input> {
  const { canaryUrl }: Partial<SubmissionResult> = JSON.parse(result_json ?? '{}');
  return {
    ...(head_commit && { commitSha: head_commit }),
    ...(summary && { summary }),
    ...(canaryUrl && { canaryUrl }),
  };
}

function mayBeSubmitted(stores: ServiceContext['stores'], id: string, caller: Caller) {
  const found = requireOrder(stores.workspace, id);
  assertMayWorkOn(stores, found.order, caller);
  assertSubmittable(found.order);
  return found;
}

/** A site without a repository is worked on from the brief alone, so there is nothing to look at. */
async function readWork(
  { stores, mirrors }: ServiceContext,
  { order, site }: { order: WorkOrderRow; site: SiteRow },
  { branchName, commitSha }: Input,
): Promise<Handed> {
  const code = await codeOf(stores, site);
  if (!code) return { change: null, outOfScope: [] };
  const mirror = await mirrors.follow(code, commitNamed(commitSha));
  const base = await baseOfWork(mirror, getSiteVerification(stores.control, site.site_uid));
  const scope: string[] | null = order.scope_json ? JSON.parse(order.scope_json) : null;
  const checked = (change: SubmittedChange) => ({ change, outOfScope: outsideScope(scope, change.files) });
  const handed = checked(
    await findChange(mirror, { branchName, commitSha, leasedAt: order.base_commit, base }),
  );
  const own = checked(await withoutOthersWork(mirror, handed.change, base));
  // The files may be those of others.
  if (own.outOfScope.length > 0) assertOriginHeard(mirror);
  // Once the owner has merged the work, nothing tells it from that of others.
  const isMerged = own.change.files.length === 0;
  if (!isMerged) await assertHoldsNoToken(stores.control, mirror, own.change);
  if (isMerged && handed.outOfScope.length === 0 && canBeListed(handed.change)) return handed;
  if (canBeListed(own.change)) return own;
  throw new AppError(
    'conflict',
    `The change has ${own.change.files.length.toLocaleString('en-AU')} files, more than anybody can look through.`,
    { reason: 'too_many_files' },
    'Take installed packages and built files out of the change, then submit it again.',
  );
}

function canBeListed({ files }: SubmittedChange): boolean {
  return files.reduce((length, { path }) => length + path.length, 0) <= LONGEST_FILE_LIST;
}

/** Without code, the text is all that can go live, and all that can be checked. */
function noText(): AppError {
  return new AppError(
    'invalid_input',
    'There is no text in what was submitted, and the site has no code folder.',
    { field: 'summary' },
    'Hand in the whole new text of the pages as the summary.',
  );
}

function refused(outOfScope: string[]): AppError {
  const named = outOfScope.slice(0, 20).join(', ');
  const more = outOfScope.length > 20 ? ` and ${outOfScope.length - 20} more` : '';
  return new AppError(
    'conflict',
    `The change touches files that this Work Order doesn't allow: ${named}${more}.`,
    { reason: 'out_of_scope', outOfScope },
    'Bring the rest of the work onto a new branch that begins where the playbook says, or have these files allowed under “Allowed Paths” if the work needs them. Then submit it again.',
  );
}
