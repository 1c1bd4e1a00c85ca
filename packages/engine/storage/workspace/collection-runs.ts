import type { z } from 'zod';
import { wholeMicros } from '#dfs/micros.ts';
import type { CollectionRunSummary } from '#shared/daemon-registry/outputs/collection-runs.ts';
import type { runStatusSchema } from '#shared/daemon-registry/primitives.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, get, run } from '../query.ts';
import { safeJsonObject } from '../safe-json-object.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type CollectionRunKind = CollectionRunSummary['run_kind'];
export type CollectionRunStatus = z.infer<typeof runStatusSchema>;

/** One round of collecting for one site. */
export type CollectionRunRow = CollectionRunSummary;

export interface CollectionRunStart extends Optional<{ startedAt: string; summary: object }> {
  siteUid: string;
  runKind: CollectionRunKind;
}

/** What is left out stays as it is. A summary replaces the whole one before it. */
export interface CollectionRunFinish
  extends Optional<{
    finishedAt: string;
    costMicros: number;
    summary: object;
    payloadBlobSha256: string | null;
  }> {
  status: Exclude<CollectionRunStatus, 'running'>;
}

export function startCollectionRun(workspace: WorkspaceStore, start: CollectionRunStart): CollectionRunRow {
  return writeTx(
    workspace.db,
    () =>
      get<CollectionRunRow>(
        workspace.db,
        `INSERT INTO collection_runs (site_uid, run_kind, started_at, status, summary_json)
         VALUES (:siteUid, :runKind, :startedAt, 'running', :summary) RETURNING *`,
        {
          siteUid: start.siteUid,
          runKind: start.runKind,
          startedAt: start.startedAt ?? isoUtcNow(),
          summary: JSON.stringify(start.summary ?? {}),
        },
      )!,
  );
}

export function finishCollectionRun(
  workspace: WorkspaceStore,
  id: number,
  { status, finishedAt, costMicros, summary, payloadBlobSha256 }: CollectionRunFinish,
): CollectionRunRow | null {
  return writeTx(workspace.db, () =>
    get(
      workspace.db,
      `UPDATE collection_runs
       SET finished_at = :finishedAt, status = :status, cost_micros = ifnull(:costMicros, cost_micros),
         summary_json = ifnull(:summary, summary_json),
         payload_blob_sha256 = ifnull(:payloadBlobSha256, payload_blob_sha256)
       WHERE id = :id RETURNING *`,
      {
        id,
        status,
        finishedAt: finishedAt ?? isoUtcNow(),
        costMicros: costMicros === undefined ? null : wholeMicros(costMicros),
        summary: summary ? JSON.stringify(summary) : null,
        payloadBlobSha256: payloadBlobSha256 ?? null,
      },
    ),
  );
}

/** Ends every run that a stopped service left running. Answers how many there were. */
export function interruptRunningRuns(
  workspace: WorkspaceStore,
  reason = 'daemon_restarted',
  now: string = isoUtcNow(),
): number {
  return writeTx(workspace.db, () => {
    const running = all<Pick<CollectionRunRow, 'id' | 'summary_json'>>(
      workspace.db,
      `SELECT id, summary_json FROM collection_runs WHERE status = 'running'`,
    );
    for (const { id, summary_json } of running) {
      const summary = JSON.stringify({ ...safeJsonObject(summary_json), interrupted_reason: reason });
      run(
        workspace.db,
        `UPDATE collection_runs SET status = 'failed', finished_at = :now, summary_json = :summary WHERE id = :id`,
        { id, now, summary },
      );
    }
    return running.length;
  });
}

/** The service shows runs from `listCollectionRuns`. */
export function getCollectionRun(workspace: WorkspaceStore, id: number): CollectionRunRow | null {
  return get(workspace.db, 'SELECT * FROM collection_runs WHERE id = :id', { id });
}

/** The runs of one site, or of every site, latest start first. */
export function listCollectionRuns(
  workspace: WorkspaceStore,
  siteUid: string | null = null,
  limit = 50,
): CollectionRunRow[] {
  return all(
    workspace.db,
    `SELECT * FROM collection_runs ${siteUid === null ? '' : 'WHERE site_uid = :siteUid'}
     ORDER BY started_at DESC, id DESC LIMIT :limit`,
    { limit, ...(siteUid !== null && { siteUid }) },
  );
}

/** When a site last finished a run of this kind with data. */
export function lastFinishedRunAt(
  workspace: WorkspaceStore,
  siteUid: string,
  runKind: CollectionRunKind,
): string | null {
  const last = get<{ finished_at: string | null }>(
    workspace.db,
    `SELECT max(finished_at) AS finished_at FROM collection_runs
     WHERE site_uid = :siteUid AND run_kind = :runKind AND status IN ('ok', 'partial')`,
    { siteUid, runKind },
  );
  return last!.finished_at;
}

/** A site's latest run of a kind, whatever came of it, that is no longer running. */
export function getLatestFinishedRun(
  workspace: WorkspaceStore,
  siteUid: string,
  runKind: CollectionRunKind,
): CollectionRunRow | null {
  return get(
    workspace.db,
    `SELECT * FROM collection_runs WHERE site_uid = :siteUid AND run_kind = :runKind AND status <> 'running'
     ORDER BY started_at DESC, id DESC LIMIT 1`,
    { siteUid, runKind },
  );
}

/** For each site and kind the run created last, whatever came of it, among those no longer running. */
export function listLatestFinishedRuns(workspace: WorkspaceStore): CollectionRunRow[] {
  return all(
    workspace.db,
    `SELECT * FROM collection_runs
     WHERE id IN (
       SELECT max(id) FROM collection_runs WHERE status <> 'running' GROUP BY site_uid, run_kind
     )
     ORDER BY started_at DESC`,
  );
}
