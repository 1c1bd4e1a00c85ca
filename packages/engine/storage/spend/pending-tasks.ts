import { expiryAfter } from '#dfs/expiry.ts';
import { safeMicros, wholeMicros } from '#dfs/micros.ts';
import { DFS_COLLECT_NEXT_STEP } from '#shared/dfs-collect-next-step.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { plainDateTime } from '#shared/plain-date.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { DfsStore } from './dfs-store.ts';

/** "submitted" and "ambiguous" tasks are open, the others final. */
export type PendingTaskStatus = 'submitted' | 'ambiguous' | 'completed' | 'failed' | 'expired';

export interface PendingTaskRow {
  cache_key: string;
  sample_index: number;
  site_uid: string | null;
  namespace: string;
  /**
   * The provider's id. A request whose answer never came back has none, and is held under "ambiguous:<ledger id>:…",
   * "ambiguous:live:<ledger id>" or "intent:<intent id>:…".
   */
  task_id: string;
  endpoint_post: string;
  endpoint_get: string;
  params_json: string;
  submitted_at: string;
  receipt_expires_at: string;
  estimated_micros: number;
  actual_micros: number;
  status: PendingTaskStatus;
  ttl_days: number;
  last_error: string | null;
}

export interface PendingTask
  extends Optional<{ sampleIndex: number; siteUid: string | null; status: PendingTaskStatus }> {
  cacheKey: string;
  namespace: string;
  taskId: string;
  endpointPost: string;
  endpointGet: string;
  /** The task's parameters, as JSON text. */
  paramsJson: string;
  /** For how long the provider can be asked for the result. */
  receiptTtlDays: number;
  estimatedMicros: number;
  /** For how long the result will be kept. */
  ttlDays: number;
}

/** Records the task of a request sample in place of any earlier one. */
export function savePendingTask(spend: DfsStore, task: PendingTask): void {
  const now = spend.nowFn();
  writeTx(spend.db, () =>
    run(
      spend.db,
      // Not REPLACE, which would delete another sample's task that holds the same task id.
      `INSERT INTO dfs_pending_tasks
         (cache_key, sample_index, site_uid, namespace, task_id, endpoint_post, endpoint_get, params_json,
          submitted_at, receipt_expires_at, estimated_micros, actual_micros, status, ttl_days, last_error)
       VALUES (:cacheKey, :sampleIndex, :siteUid, :namespace, :taskId, :endpointPost, :endpointGet, :paramsJson,
          :submittedAt, :receiptExpiresAt, :estimatedMicros, 0, :status, :ttlDays, NULL)
       ON CONFLICT (cache_key, sample_index) DO UPDATE SET
         site_uid = excluded.site_uid, namespace = excluded.namespace, task_id = excluded.task_id,
         endpoint_post = excluded.endpoint_post, endpoint_get = excluded.endpoint_get,
         params_json = excluded.params_json, submitted_at = excluded.submitted_at,
         receipt_expires_at = excluded.receipt_expires_at, estimated_micros = excluded.estimated_micros,
         actual_micros = excluded.actual_micros, status = excluded.status, ttl_days = excluded.ttl_days,
         last_error = excluded.last_error`,
      {
        cacheKey: task.cacheKey,
        sampleIndex: task.sampleIndex ?? 1,
        siteUid: task.siteUid ?? null,
        namespace: task.namespace,
        taskId: task.taskId,
        endpointPost: task.endpointPost,
        endpointGet: task.endpointGet,
        paramsJson: task.paramsJson,
        submittedAt: isoUtcNow(now),
        receiptExpiresAt: expiryAfter(now, task.receiptTtlDays),
        estimatedMicros: wholeMicros(task.estimatedMicros),
        status: task.status ?? 'submitted',
        ttlDays: Math.max(1, task.ttlDays),
      },
    ),
  );
}

/** Moves a task on. A charge that isn't given stays as it was; an error that isn't given is cleared. */
export function markPendingStatus(
  spend: DfsStore,
  cacheKey: string,
  sampleIndex: number,
  status: PendingTaskStatus,
  { actualMicros, lastError }: Optional<{ actualMicros: number | null; lastError: string | null }> = {},
): void {
  const charge = actualMicros == null ? null : safeMicros(actualMicros);
  writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_pending_tasks
       SET status = :status, actual_micros = coalesce(:charge, actual_micros), last_error = :lastError
       WHERE cache_key = :cacheKey AND sample_index = :sampleIndex`,
      { cacheKey, sampleIndex, status, charge, lastError: lastError ?? null },
    ),
  );
}

export function getPendingTask(spend: DfsStore, cacheKey: string, sampleIndex = 1): PendingTaskRow | null {
  return get(
    spend.db,
    'SELECT * FROM dfs_pending_tasks WHERE cache_key = :cacheKey AND sample_index = :sampleIndex',
    { cacheKey, sampleIndex },
  );
}

/** The tasks in the given states, or the open ones, in the order they were sent. */
export function listPendingTasks(
  spend: DfsStore,
  statuses: readonly PendingTaskStatus[] = ['submitted', 'ambiguous'],
): PendingTaskRow[] {
  return all(
    spend.db,
    `SELECT * FROM dfs_pending_tasks WHERE status IN (SELECT value FROM json_each(:statuses))
     ORDER BY submitted_at`,
    { statuses: JSON.stringify(statuses) },
  );
}

/**
 * Leaves a site's tasks to another site that asked the same, and so rests on what was ordered for this one. Without
 * them its results would never come. One in doubt goes with the site, whose request is all that could settle it, and
 * would hold the other back for good.
 */
export function leaveTasksToOthers(spend: DfsStore, siteUid: string): void {
  writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_pending_tasks AS task SET site_uid = other.site_uid
       FROM (
         SELECT entry.cache_key, entry.sample_index, min(intent.site_uid) AS site_uid
         FROM dfs_intent_entries AS entry JOIN dfs_dispatch_intents AS intent USING (intent_id)
         WHERE intent.site_uid <> :siteUid GROUP BY entry.cache_key, entry.sample_index
       ) AS other
       WHERE task.site_uid = :siteUid AND task.status <> 'ambiguous' AND task.cache_key = other.cache_key
         AND task.sample_index = other.sample_index`,
      { siteUid },
    ),
  );
}

/**
 * Gives up the open tasks whose results can no longer be fetched, and tells how many. The service gives up none
 * unasked: `collectResults` asks DataForSEO for each once more.
 */
export function expirePendingTasks(spend: DfsStore, now: string = isoUtcNow()): number {
  return writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_pending_tasks SET status = 'expired'
       WHERE status IN ('submitted', 'ambiguous') AND receipt_expires_at <= :now`,
      { now },
    ),
  );
}

/**
 * Throws when the request sample may already have been bought. It stays refused until its task is marked
 * otherwise, also past the task's expiry.
 */
export function assertNotAmbiguous(
  spend: DfsStore,
  cacheKey: string,
  sampleIndex = 1,
  allowOverride = false,
): void {
  const task = getPendingTask(spend, cacheKey, sampleIndex);
  if (task?.status !== 'ambiguous' || allowOverride) return;
  const { task_id, cache_key, sample_index, receipt_expires_at } = task;
  if (isLiveHoldRow(spend, task)) {
    const until = plainDateTime(receipt_expires_at) ?? receipt_expires_at;
    throw new AppError(
      'conflict',
      'An earlier live request for this may already have been answered by DataForSEO (the answer never came ' +
        `back), so it is not sent again until ${until}.`,
      { task_id, cache_key, sample_index, held_until: receipt_expires_at },
      `Next: nothing to collect (a live answer cannot be looked up later); it can be sent again after ${until}.`,
    );
  }
  throw new AppError(
    'conflict',
    'An earlier request for this may already be with DataForSEO (its answer never came back), so it is not sent again.',
    { task_id, cache_key, sample_index },
    `Next: ${DFS_COLLECT_NEXT_STEP}`,
  );
}

/** Whether a task stands for a live request, whose answer can't be fetched later. */
export function isLiveHoldRow(
  spend: DfsStore,
  { task_id: taskId }: Pick<PendingTaskRow, 'task_id'>,
): boolean {
  if (taskId.startsWith('ambiguous:live:')) return true;
  const sql = `SELECT 1 FROM dfs_dispatch_intents
    WHERE mode = 'live' AND instr(:taskId, 'intent:' || intent_id || ':') = 1`;
  return taskId.startsWith('intent:') && get(spend.db, sql, { taskId }) !== null;
}
