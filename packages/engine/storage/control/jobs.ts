import type { z } from 'zod';
import type { jobKindSchema, jobStateSchema } from '#shared/daemon-registry/primitives.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, run, statement } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { ControlStore } from './control-store.ts';

export type JobKind = z.infer<typeof jobKindSchema>;
export type JobState = z.infer<typeof jobStateSchema>;

export interface JobRow {
  id: string;
  kind: JobKind;
  site_uid: string | null;
  site_slug: string | null;
  state: JobState;
  actor: string;
  idempotency_key: string | null;
  params_json: string;
  cursor_json: string | null;
  result_json: string | null;
  error_code: string | null;
  error_message: string | null;
  error_next: string | null;
  progress_done: number | null;
  progress_total: number | null;
  progress_label: string | null;
  attempts: number;
  cancel_requested: 0 | 1;
  runner_id: string | null;
  parent_job_id: string | null;
  created_at: string;
  started_at: string | null;
  finished_at: string | null;
  heartbeat_at: string | null;
  updated_at: string;
}

export interface NewJob {
  kind: JobKind;
  siteUid: string | null;
  siteSlug: string | null;
  actor: string;
  idempotencyKey: string | null;
  params: string;
  parentJobId: string | null;
}

export interface StoredProgress {
  done: number | null;
  total: number | null;
  label: string | null;
}

export interface JobEnd {
  state: Exclude<JobState, 'queued' | 'running'>;
  result?: string;
  error?: { code: string; message: string; next?: string };
}

/** No provider has a job wait for so long. One that seems to was paused by a clock that was ahead. */
const LONGEST_PAUSE_MS = 3 * DAY_MS;
/** Waits for its provider's quota, and goes on by itself. */
const PAUSED = `state = 'interrupted' AND json_extract(result_json, '$.paused')`;

export function getJob({ db }: ControlStore, id: string): JobRow | null {
  return get(db, 'SELECT * FROM jobs WHERE id = :id', { id });
}

export function jobsInState({ db }: ControlStore, state: JobState): JobRow[] {
  return all(db, 'SELECT * FROM jobs WHERE state = :state ORDER BY created_at, id', { state });
}

/** A job that does the same and hasn't ended for good: under the same key, or with the same parameters. */
export function findSameWork(
  { db }: ControlStore,
  { kind, siteUid, idempotencyKey, params }: NewJob,
): JobRow | null {
  return get(
    db,
    `SELECT * FROM jobs
     WHERE (state IN ('queued', 'running') OR ${PAUSED}) AND kind = :kind AND site_uid IS :siteUid
       AND (idempotency_key = :idempotencyKey OR (params_json = :params AND NOT cancel_requested))
     ORDER BY state = 'interrupted', idempotency_key IS NOT :idempotencyKey LIMIT 1`,
    { kind, siteUid, idempotencyKey, params },
  );
}

export function addJob({ db }: ControlStore, job: NewJob, now: string): JobRow {
  return writeTx(
    db,
    () =>
      get<JobRow>(
        db,
        `INSERT INTO jobs (id, kind, site_uid, site_slug, state, actor, idempotency_key, params_json, parent_job_id,
       created_at, updated_at)
     VALUES (:id, :kind, :siteUid, :siteSlug, 'queued', :actor, :idempotencyKey, :params, :parentJobId, :now, :now)
     RETURNING *`,
        { ...job, id: `job_${uuidv7()}`, now },
      )!,
  );
}

/** Null when it no longer waits to be run. Its progress begins anew, so that it tells of this attempt. */
export function claimJob({ db }: ControlStore, id: string, runnerId: string, now: string): JobRow | null {
  return writeTx(db, () =>
    get(
      db,
      `UPDATE jobs
       SET state = 'running', attempts = attempts + 1, runner_id = :runnerId, started_at = :now,
         progress_done = iif(progress_done IS NULL, NULL, 0),
         heartbeat_at = :now, updated_at = :now
       WHERE id = :id AND state = 'queued' RETURNING *`,
      { id, runnerId, now },
    ),
  );
}

export function endJob({ db }: ControlStore, id: string, end: JobEnd, now: string): JobRow {
  return writeTx(
    db,
    () =>
      get<JobRow>(
        db,
        `UPDATE jobs
         SET state = :state, result_json = :result, error_code = :code, error_message = :message, error_next = :next,
           runner_id = NULL, finished_at = :now, updated_at = :now
         WHERE id = :id RETURNING *`,
        {
          id,
          state: end.state,
          result: end.result ?? null,
          code: end.error?.code ?? null,
          message: end.error?.message ?? null,
          next: end.error?.next ?? null,
          now,
        },
      )!,
  );
}

/** Lets a job wait for its next try, with its cursor. */
export function requeueJob({ db }: ControlStore, id: string, now: string): JobRow {
  return writeTx(
    db,
    () =>
      get<JobRow>(
        db,
        `UPDATE jobs
         SET state = 'queued', result_json = NULL, error_code = NULL, error_message = NULL, error_next = NULL,
           runner_id = NULL, finished_at = NULL, updated_at = :now
         WHERE id = :id RETURNING *`,
        { id, now },
      )!,
  );
}

/** Paused jobs whose time has come, except those whose key another job has taken meanwhile. */
export function jobsToResume({ db }: ControlStore, now: string): JobRow[] {
  return all(
    db,
    `SELECT * FROM jobs AS paused
     WHERE ${PAUSED}
       AND (json_extract(result_json, '$.resumeAfter') <= :now OR json_extract(result_json, '$.resumeAfter') > :latest)
       AND NOT EXISTS (
         SELECT 1 FROM jobs AS live
         WHERE live.state IN ('queued', 'running') AND live.kind = paused.kind AND live.site_uid IS paused.site_uid
           AND live.idempotency_key = paused.idempotency_key
       )
     ORDER BY created_at, id`,
    { now, latest: isoUtcNow(new Date(Date.parse(now) + LONGEST_PAUSE_MS)) },
  );
}

export function requestCancel({ db }: ControlStore, id: string, now: string): JobRow {
  return writeTx(
    db,
    () =>
      get<JobRow>(db, 'UPDATE jobs SET cancel_requested = 1, updated_at = :now WHERE id = :id RETURNING *', {
        id,
        now,
      })!,
  );
}

export function isPaused({ state, result_json }: JobRow): boolean {
  return state === 'interrupted' && result_json !== null && JSON.parse(result_json).paused === true;
}

/** Not told as a change, since it would have every screen with jobs on it read them all again. */
export function saveCursor({ db }: ControlStore, id: string, cursor: unknown): void {
  writeTx(db, () =>
    statement(db, 'UPDATE jobs SET cursor_json = :cursor WHERE id = :id').run({
      id,
      cursor: JSON.stringify(cursor ?? null),
    }),
  );
}

/** Takes from a job whose site is gone all that named it, and keeps where the job has got to. */
export function forgetSiteOfJob({ db }: ControlStore, id: string, cursor: unknown): void {
  writeTx(db, () =>
    statement(
      db,
      `UPDATE jobs SET site_uid = NULL, site_slug = NULL, params_json = '{}', cursor_json = :cursor WHERE id = :id`,
    ).run({ id, cursor: JSON.stringify(cursor) }),
  );
}

/** Like the cursor, not told as a change: it is written again and again while the job runs. */
export function saveSignOfLife(
  { db }: ControlStore,
  id: string,
  progress: StoredProgress,
  now: string,
): void {
  writeTx(db, () =>
    statement(
      db,
      `UPDATE jobs
       SET progress_done = :done, progress_total = :total, progress_label = :label, heartbeat_at = :now
       WHERE id = :id`,
    ).run({ id, ...progress, now }),
  );
}

/** Forgets what ended before the given time. */
export function deleteJobs({ db }: ControlStore, before: string): number {
  return writeTx(db, () =>
    run(db, `DELETE FROM jobs WHERE state NOT IN ('queued', 'running') AND finished_at < :before`, {
      before,
    }),
  );
}

/** A routine run that went well matters only until the next one has. */
export function deleteRoutineBefore({ db }: ControlStore, { id, kind, site_uid }: JobRow): number {
  return writeTx(db, () =>
    run(
      db,
      `DELETE FROM jobs
       WHERE state = 'succeeded' AND actor = 'scheduler' AND kind = :kind AND site_uid IS :siteUid AND id <> :id`,
      { id, kind, siteUid: site_uid },
    ),
  );
}

/** Ends what a restored copy takes for queued or running. Answers how many there were. */
export function interruptCopiedJobs({ db }: ControlStore, now: string): number {
  return writeTx(db, () =>
    run(
      db,
      `UPDATE jobs SET state = 'interrupted', error_code = 'interrupted', error_message = :message,
         error_next = 'Start it again if it is still needed.', finished_at = :now, updated_at = :now, runner_id = NULL
       WHERE state IN ('queued', 'running')`,
      {
        now,
        message: 'This job was still active when the backup was taken; the restored copy does not run it.',
      },
    ),
  );
}
