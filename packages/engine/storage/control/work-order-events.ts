import type { WorkOrderEvent } from '#shared/daemon-registry/work-order-submission.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, run } from '../query.ts';
import { safeJsonObject } from '../safe-json-object.ts';
import { writeTx } from '../write-tx.ts';
import type { ControlStore } from './control-store.ts';

/** What the owner and agents said and did about a Work Order. */
export interface WorkOrderEventRow {
  id: string;
  work_order_id: string;
  site_uid: string;
  kind: WorkOrderEvent['kind'];
  /** "owner", or "agent:" and the id of its token. */
  actor: string;
  body_json: string;
  created_at: string;
  /** When and by whom a question was answered. */
  resolved_at: string | null;
  resolved_by: string | null;
}

export interface NewWorkOrderEvent {
  workOrderId: string;
  siteUid: string;
  kind: WorkOrderEvent['kind'];
  actor: string;
  body: Record<string, unknown>;
  now: string;
}

export function saveWorkOrderEvent({ db }: ControlStore, event: NewWorkOrderEvent): WorkOrderEventRow {
  const { body, ...columns } = event;
  return writeTx(
    db,
    () =>
      get<WorkOrderEventRow>(
        db,
        `INSERT INTO work_order_events (id, work_order_id, site_uid, kind, actor, body_json, created_at)
         VALUES (:id, :workOrderId, :siteUid, :kind, :actor, :body, :now) RETURNING *`,
        { ...columns, id: `woe_${uuidv7()}`, body: JSON.stringify(body) },
      )!,
  );
}

/** The questions that agents wait for an answer to, of one order or of all, the latest first. */
export function listOpenQuestions({ db }: ControlStore, workOrderId?: string): WorkOrderEventRow[] {
  return all(
    db,
    `SELECT * FROM work_order_events
     WHERE kind = 'ask' AND resolved_at IS NULL AND (:workOrderId IS NULL OR work_order_id = :workOrderId)
     ORDER BY rowid DESC`,
    { workOrderId: workOrderId ?? null },
  );
}

/** All of an order, the oldest first. */
export function listWorkOrderEvents({ db }: ControlStore, workOrderId: string): WorkOrderEventRow[] {
  return all(db, 'SELECT * FROM work_order_events WHERE work_order_id = :workOrderId ORDER BY rowid', {
    workOrderId,
  });
}

export function resolveQuestion(
  { db }: ControlStore,
  { id, site_uid: siteUid }: WorkOrderEventRow,
  actor: string,
  now: string,
): void {
  writeTx(db, () =>
    run(
      db,
      `UPDATE work_order_events SET resolved_at = :now, resolved_by = :actor
       WHERE id = :id AND site_uid = :siteUid`,
      { id, siteUid, actor, now },
    ),
  );
}

export function workOrderEvent(row: WorkOrderEventRow): WorkOrderEvent {
  return {
    id: row.id,
    workOrderId: row.work_order_id,
    siteUid: row.site_uid,
    kind: row.kind,
    actor: row.actor,
    body: safeJsonObject(row.body_json),
    createdAt: row.created_at,
    resolvedAt: row.resolved_at,
    resolvedBy: row.resolved_by,
  };
}
