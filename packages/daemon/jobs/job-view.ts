/*
 * Turns a stored job and the rules of its kind into the view that callers get, and that view into
 * the event that announces it, so both show the same progress.
 */
import type { JobRow, StoredProgress } from '#engine/storage/control/jobs.ts';
import type { DaemonEvent } from '#shared/daemon-event.ts';
import type { JobView } from '#shared/daemon-registry/outputs/jobs.ts';
import type { JobRules } from './job.ts';

/** A stored job as callers see it. While it runs, its progress is ahead of what is stored. */
export function jobView(row: JobRow, { paid, resumable }: JobRules, progress?: StoredProgress): JobView {
  // An interrupted job counts as terminal even when it is only paused and will go on, so whoever
  // needs the difference must check the row for a pause. Progress that is passed in replaces all
  // three stored values together.
  return {
    id: row.id,
    kind: row.kind,
    siteUid: row.site_uid,
    siteSlug: row.site_slug,
    state: row.state,
    terminal: row.state !== 'queued' && row.state !== 'running',
    actor: row.actor,
    idempotencyKey: row.idempotency_key,
    paid,
    resumable,
    progress: progress ?? { done: row.progress_done, total: row.progress_total, label: row.progress_label },
    result: row.result_json === null ? null : JSON.parse(row.result_json),
    error:
      row.error_code === null
        ? null
        : { code: row.error_code, message: row.error_message ?? '', next: row.error_next },
    attempts: row.attempts,
    cancelRequested: row.cancel_requested === 1,
    parentJobId: row.parent_job_id,
    createdAt: row.created_at,
    startedAt: row.started_at,
    finishedAt: row.finished_at,
    heartbeatAt: row.heartbeat_at,
  };
}

/** What there is to tell about a job that has moved on. */
export function jobEvent({ id, kind, siteUid, state, progress }: JobView): Omit<DaemonEvent, 'ts'> {
  const { done, total, label } = progress;
  // What is unknown is left out rather than sent as null. A total of 0 gives no fraction, which
  // avoids dividing by it, and 5 of 4 is capped at 1.
  return {
    type: 'job',
    jobId: id,
    jobKind: kind,
    state,
    ...(siteUid !== null && { siteUid }),
    ...(label !== null && { stage: label }),
    ...(done !== null && total !== null && total > 0 && { progress: Math.min(done / total, 1) }),
  };
}
