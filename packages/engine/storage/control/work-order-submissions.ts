import type { BuildVerification } from '#shared/daemon-registry/build-verification.ts';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import type { WorkOrderSubmissionSummary } from '#shared/daemon-registry/work-order-submission.ts';
import type { Optional } from '#shared/optional.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { ControlStore } from './control-store.ts';

export type SubmissionStatus = WorkOrderSubmissionSummary['status'];

/** A change that was handed in for a Work Order, and how far its check has come. */
export interface WorkOrderSubmissionRow {
  id: string;
  work_order_id: string;
  site_uid: string;
  /** Null for one of the owner's. */
  token_id: string | null;
  actor: string;
  base_commit: string | null;
  head_commit: string | null;
  branch_name: string | null;
  summary: string | null;
  changed_files_json: string;
  out_of_scope_json: string;
  status: SubmissionStatus;
  job_id: string | null;
  result_json: string | null;
  created_at: string;
  finished_at: string | null;
}

/** What is known of an order's pages before the work on them. */
export interface PagesBefore {
  /** What each lacked, by its path: live checks by name, and files by how they failed. */
  before: Record<string, readonly string[]>;
  /** Fingerprints of all that they said, by address. Null unless all are known, or once a live check found no change. */
  saidBefore: Record<string, string> | null;
}

/** What the check of a submission found. Results of earlier versions have nothing of the pages. */
export interface SubmissionResult extends Partial<PagesBefore> {
  build: BuildVerification;
  claimAudit: ClaimAudit;
  /** What the owner was asked to save, by the keys of the facts; not in results of earlier versions. */
  factsToSave?: Record<string, string>;
  /** What these went on from, by their keys: the fact as it was, and as another order's work wants it. */
  askedFrom?: Record<string, { saved: unknown; other: unknown }>;
  /** What the owner is asked about. */
  needsInputReasons: string[];
  /** Where the change could be seen before it was live. */
  canaryUrl?: string;
}

export interface NewSubmission {
  workOrderId: string;
  siteUid: string;
  tokenId: string | null;
  actor: string;
  baseCommit: string | null;
  headCommit: string | null;
  branchName: string | null;
  summary: string | null;
  changedFiles: string[];
  outOfScope: string[];
  status: 'refused' | 'queued';
  now: string;
}

export type SubmissionChange = { status: SubmissionStatus } & Optional<{
  jobId: string;
  result: SubmissionResult;
  finishedAt: string;
}>;

export function addSubmission({ db }: ControlStore, submission: NewSubmission): WorkOrderSubmissionRow {
  const { changedFiles, outOfScope, ...columns } = submission;
  return writeTx(
    db,
    () =>
      get<WorkOrderSubmissionRow>(
        db,
        `INSERT INTO work_order_submissions (id, work_order_id, site_uid, token_id, actor, base_commit, head_commit,
           branch_name, summary, changed_files_json, out_of_scope_json, status, created_at, finished_at)
         VALUES (:id, :workOrderId, :siteUid, :tokenId, :actor, :baseCommit, :headCommit,
           :branchName, :summary, :changedFiles, :outOfScope, :status, :now, iif(:status = 'refused', :now, NULL))
         RETURNING *`,
        {
          ...columns,
          id: `wos_${uuidv7()}`,
          changedFiles: JSON.stringify(changedFiles),
          outOfScope: JSON.stringify(outOfScope),
        },
      )!,
  );
}

/** What is left out stays as it was. */
export function changeSubmission(
  { db }: ControlStore,
  id: string,
  { status, jobId, result, finishedAt }: SubmissionChange,
): WorkOrderSubmissionRow | null {
  return writeTx(db, () =>
    get<WorkOrderSubmissionRow>(
      db,
      `UPDATE work_order_submissions
       SET status = :status, job_id = coalesce(:jobId, job_id), result_json = coalesce(:result, result_json),
         finished_at = coalesce(:finishedAt, finished_at)
       WHERE id = :id RETURNING *`,
      {
        id,
        status,
        jobId: jobId ?? null,
        result: result ? JSON.stringify(result) : null,
        finishedAt: finishedAt ?? null,
      },
    ),
  );
}

export function getSubmission({ db }: ControlStore, id: string): WorkOrderSubmissionRow | null {
  return get(db, 'SELECT * FROM work_order_submissions WHERE id = :id', { id });
}

/** The work on an order that was added last: a clock that was ahead gave earlier work later times. */
export function getLatestSubmission(
  { db }: ControlStore,
  workOrderId: string,
): WorkOrderSubmissionRow | null {
  return get(
    db,
    'SELECT * FROM work_order_submissions WHERE work_order_id = :workOrderId ORDER BY rowid DESC LIMIT 1',
    { workOrderId },
  );
}

/** What the latest check of an order's work found, also while the next one runs. */
export function getLatestResult(
  { db }: ControlStore,
  workOrderId: string,
): (SubmissionResult & { handedInAt: string }) | null {
  const row = get<{ result_json: string; created_at: string }>(
    db,
    `SELECT result_json, created_at FROM work_order_submissions WHERE work_order_id = :workOrderId AND result_json IS NOT NULL
     ORDER BY rowid DESC LIMIT 1`,
    { workOrderId },
  );
  return row && { ...JSON.parse(row.result_json), handedInAt: row.created_at };
}

/** Forgets what the pages of an order said before the work on them, and answers whether that was known. */
export function forgetSaidBefore({ db }: ControlStore, workOrderId: string): boolean {
  return writeTx(
    db,
    () =>
      run(
        db,
        `UPDATE work_order_submissions SET result_json = json_set(result_json, '$.saidBefore', NULL)
         WHERE work_order_id = :workOrderId AND result_json ->> 'saidBefore' IS NOT NULL`,
        { workOrderId },
      ) > 0,
  );
}

/** With its number among all that were handed in, as the times of two can be the same. */
export type AcceptedSubmission = WorkOrderSubmissionRow & { number: number };

/** The latest work on an order that wasn't refused. */
export function getAcceptedSubmission({ db }: ControlStore, workOrderId: string): AcceptedSubmission | null {
  return get(
    db,
    `SELECT *, rowid AS number FROM work_order_submissions WHERE work_order_id = :workOrderId AND status <> 'refused'
     ORDER BY rowid DESC LIMIT 1`,
    { workOrderId },
  );
}

/** The commits that were handed in for the other orders of a submission's site. */
export function listOtherHeads(
  { db }: ControlStore,
  { work_order_id: workOrderId, site_uid: siteUid }: WorkOrderSubmissionRow,
): string[] {
  const rows = all<{ head_commit: string }>(
    db,
    `SELECT DISTINCT head_commit FROM work_order_submissions
     WHERE site_uid = :siteUid AND work_order_id <> :workOrderId AND head_commit IS NOT NULL`,
    { siteUid, workOrderId },
  );
  return rows.map(({ head_commit }) => head_commit);
}

/** The submissions of any order whose check waits or runs. */
export function listOpenSubmissions({ db }: ControlStore): WorkOrderSubmissionRow[] {
  return all(db, `SELECT * FROM work_order_submissions WHERE status IN ('queued', 'running')`);
}
