import { get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { ControlStore } from './control-store.ts';

/** Who may submit work for a Work Order. The order itself keeps a record of it in the workspace. */
export interface WorkOrderLeaseRow {
  work_order_id: string;
  site_uid: string;
  /** Null for a lease of the owner's. */
  token_id: string | null;
  holder: string;
  base_ref: string | null;
  base_commit: string | null;
  leased_at: string;
  updated_at: string;
}

export interface WorkOrderLeaseInput {
  workOrderId: string;
  siteUid: string;
  tokenId: string | null;
  holder: string;
  baseRef: string | null;
  baseCommit: string | null;
  now: string;
}

export function getWorkOrderLease({ db }: ControlStore, workOrderId: string): WorkOrderLeaseRow | null {
  return get(db, 'SELECT * FROM work_order_leases WHERE work_order_id = :workOrderId', { workOrderId });
}

/** In place of any other lease on the order. The same holder's began when it was first taken. */
export function saveWorkOrderLease({ db }: ControlStore, lease: WorkOrderLeaseInput): void {
  writeTx(db, () =>
    run(
      db,
      `INSERT INTO work_order_leases (work_order_id, site_uid, token_id, holder, base_ref, base_commit, leased_at,
         updated_at)
       VALUES (:workOrderId, :siteUid, :tokenId, :holder, :baseRef, :baseCommit, :now, :now)
       ON CONFLICT (work_order_id) DO UPDATE SET
         token_id = excluded.token_id, holder = excluded.holder,
         base_ref = excluded.base_ref, base_commit = excluded.base_commit,
         leased_at = iif(holder = excluded.holder, leased_at, excluded.leased_at), updated_at = excluded.updated_at`,
      { ...lease },
    ),
  );
}

export function deleteWorkOrderLease({ db }: ControlStore, workOrderId: string, siteUid: string): void {
  writeTx(db, () =>
    run(db, 'DELETE FROM work_order_leases WHERE work_order_id = :workOrderId AND site_uid = :siteUid', {
      workOrderId,
      siteUid,
    }),
  );
}
