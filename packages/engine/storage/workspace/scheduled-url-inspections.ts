import { HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type UrlInspectionStatus = 'pending' | 'completed' | 'failed';

export interface ScheduledUrlInspectionRow {
  id: string;
  site_uid: string;
  work_order_id: string | null;
  urls_json: string;
  due_at: string;
  status: UrlInspectionStatus;
  result_json: string | null;
  /** Why it failed; while pending, why it was put off. */
  error_message: string | null;
  created_at: string;
  updated_at: string;
}

export type NewUrlInspection = { siteUid: string; urls: readonly string[] } & Optional<{
  id: string;
  workOrderId: string | null;
  dueAt: string;
  /** Counts when no due time is given. */
  delayHours: number;
}>;

export function scheduleUrlInspection(
  { db }: WorkspaceStore,
  inspection: NewUrlInspection,
): ScheduledUrlInspectionRow {
  const urls = new Set(inspection.urls.map((url) => url.trim()).filter((url) => url !== ''));
  if (urls.size === 0) {
    throw new AppError('invalid_input', 'At least one URL is required to schedule a URL inspection.');
  }
  const now = new Date();
  const delayMs = Math.max(inspection.delayHours ?? 72, 0) * HOUR_MS;
  return writeTx(
    db,
    () =>
      get<ScheduledUrlInspectionRow>(
        db,
        `INSERT INTO scheduled_url_inspections (id, site_uid, work_order_id, urls_json, due_at, status, created_at,
           updated_at)
         VALUES (:id, :siteUid, :workOrderId, :urls, :dueAt, 'pending', :now, :now)
         RETURNING *`,
        {
          id: inspection.id ?? `uin_${uuidv7()}`,
          siteUid: inspection.siteUid,
          workOrderId: inspection.workOrderId ?? null,
          urls: JSON.stringify([...urls]),
          dueAt: inspection.dueAt ?? isoUtcNow(new Date(now.getTime() + delayMs)),
          now: isoUtcNow(now),
        },
      )!,
  );
}

export function getScheduledUrlInspection(
  { db }: WorkspaceStore,
  id: string,
): ScheduledUrlInspectionRow | null {
  return get(db, 'SELECT * FROM scheduled_url_inspections WHERE id = :id', { id });
}

export function listDueUrlInspections(
  { db }: WorkspaceStore,
  at = isoUtcNow(),
  limit = 50,
): ScheduledUrlInspectionRow[] {
  return all(
    db,
    `SELECT * FROM scheduled_url_inspections WHERE status = 'pending' AND due_at <= :at
     ORDER BY due_at LIMIT max(1, min(:limit, 500))`,
    { at, limit },
  );
}

/** The latest inspections in the order they are due; each filter left out lets everything through. */
export function listScheduledUrlInspections(
  { db }: WorkspaceStore,
  {
    siteUid = null,
    workOrderId = null,
    status = null,
    limit = 100,
  }: Optional<{
    siteUid: string | null;
    workOrderId: string | null;
    status: UrlInspectionStatus | null;
    limit: number;
  }> = {},
): ScheduledUrlInspectionRow[] {
  return all(
    db,
    `SELECT * FROM (
       SELECT * FROM scheduled_url_inspections
       WHERE (:siteUid IS NULL OR site_uid = :siteUid)
         AND (:workOrderId IS NULL OR work_order_id = :workOrderId)
         AND (:status IS NULL OR status = :status)
       ORDER BY due_at DESC LIMIT max(1, min(:limit, 500))
     ) ORDER BY due_at`,
    { siteUid, workOrderId, status, limit },
  );
}

/** Puts off a pending inspection and notes why. One that has ended stays as it is; either way, answers it. */
export function deferScheduledUrlInspection(
  workspace: WorkspaceStore,
  id: string,
  dueAt: string,
  note: string,
): ScheduledUrlInspectionRow | null {
  const { db } = workspace;
  return writeTx(db, () => {
    run(
      db,
      `UPDATE scheduled_url_inspections SET due_at = :dueAt, error_message = :note, updated_at = :now
       WHERE id = :id AND status = 'pending'`,
      { id, dueAt, note, now: isoUtcNow() },
    );
    return getScheduledUrlInspection(workspace, id);
  });
}

export function completeScheduledUrlInspection(
  { db }: WorkspaceStore,
  id: string,
  result: unknown,
  status: UrlInspectionStatus = 'completed',
  errorMessage: string | null = null,
): ScheduledUrlInspectionRow | null {
  return writeTx(db, () =>
    get<ScheduledUrlInspectionRow>(
      db,
      `UPDATE scheduled_url_inspections
       SET status = :status, result_json = :result, error_message = :errorMessage, updated_at = :now
       WHERE id = :id RETURNING *`,
      {
        id,
        status,
        result: result == null ? null : JSON.stringify(result),
        errorMessage,
        now: isoUtcNow(),
      },
    ),
  );
}
