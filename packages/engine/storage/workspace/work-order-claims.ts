import { HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import { refusedByStatus } from './work-order-refusals.ts';
import { requireWorkOrder, type WorkOrderRow } from './work-orders.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export const USUAL_LEASE_HOURS = 4;
/** Whoever works longer renews the lease. */
const LONGEST_LEASE_HOURS = 7 * 24;

/** Gives the order to an agent for some hours. The agent that holds it already gets the hours from now. */
export function claimWorkOrder(
  workspace: WorkspaceStore,
  id: string,
  agentId: string,
  leaseHours = USUAL_LEASE_HOURS,
  at = new Date(),
): WorkOrderRow {
  const { now, leaseEnd } = leaseFrom(at, leaseHours);
  return writeTx(workspace.db, () => {
    const { status, claimed_by_agent: holder } = requireWorkOrder(workspace, id);
    const claimable =
      status === 'ready' || status === 'abandoned' || (status === 'claimed' && holder === agentId);
    if (!claimable) {
      throw refusedByStatus(status, `Work Order ${id} cannot be claimed from status "${status}".`);
    }
    return get<WorkOrderRow>(
      workspace.db,
      `UPDATE work_orders
       SET status = 'claimed', claimed_by_agent = :agentId, claimed_at = coalesce(claimed_at, :now),
         lease_expires_at = :leaseEnd, updated_at = :now
       WHERE id = :id RETURNING *`,
      { id, agentId, leaseEnd, now },
    )!;
  });
}

export function renewWorkOrderLease(
  workspace: WorkspaceStore,
  id: string,
  agentId: string,
  leaseHours = USUAL_LEASE_HOURS,
  at = new Date(),
): WorkOrderRow {
  const { now, leaseEnd } = leaseFrom(at, leaseHours);
  return writeTx(workspace.db, () => {
    const { status, claimed_by_agent: holder } = requireWorkOrder(workspace, id);
    if (status !== 'claimed' || holder !== agentId) {
      throw refusedByStatus(
        status,
        `Work Order ${id} cannot renew lease: expected status "claimed" owned by "${agentId}".`,
      );
    }
    return get<WorkOrderRow>(
      workspace.db,
      'UPDATE work_orders SET lease_expires_at = :leaseEnd, updated_at = :now WHERE id = :id RETURNING *',
      { id, leaseEnd, now },
    )!;
  });
}

/** Hands the order back. Without an agent id it is the owner who asks, and may end any claim. */
export function releaseWorkOrderClaim(workspace: WorkspaceStore, id: string, agentId?: string): WorkOrderRow {
  const now = isoUtcNow();
  return writeTx(workspace.db, () => {
    const { status, claimed_by_agent: holder } = requireWorkOrder(workspace, id);
    if (status !== 'claimed') {
      throw new AppError('conflict', `Work Order ${id} is in status "${status}" and cannot be released.`);
    }
    if (agentId !== undefined && holder !== null && holder !== agentId) {
      throw new AppError('conflict', `Work Order ${id} is claimed by "${holder}", not "${agentId}".`);
    }
    return get<WorkOrderRow>(
      workspace.db,
      `UPDATE work_orders
       SET status = 'ready', claimed_by_agent = NULL, claimed_at = NULL, lease_expires_at = NULL, updated_at = :now
       WHERE id = :id RETURNING *`,
      { id, now },
    )!;
  });
}

/** The claims whose lease has ended, and that the next call below abandons. */
export function listLapsedClaims({ db }: WorkspaceStore, now: string): WorkOrderRow[] {
  return all(db, `SELECT * FROM work_orders WHERE status = 'claimed' AND lease_expires_at <= :now`, { now });
}

/** Abandons every claim whose lease has ended, and answers how many. Who held it stays on record. */
export function expireStaleWorkOrderLeases(workspace: WorkspaceStore, now: string = isoUtcNow()): number {
  return writeTx(workspace.db, () =>
    run(
      workspace.db,
      `UPDATE work_orders SET status = 'abandoned', updated_at = :now
       WHERE status = 'claimed' AND lease_expires_at <= :now`,
      { now },
    ),
  );
}

/** Notes the token that holds the lease and the commit the work starts from; null notes the lease's end. */
export function setWorkOrderLeaseRecord(
  workspace: WorkspaceStore,
  id: string,
  lease: { tokenId: string | null; baseCommit: string | null } | null,
): void {
  writeTx(workspace.db, () =>
    lease
      ? run(
          workspace.db,
          'UPDATE work_orders SET lease_token_id = :tokenId, base_commit = :baseCommit WHERE id = :id',
          { id, tokenId: lease.tokenId, baseCommit: lease.baseCommit || null },
        )
      : run(workspace.db, 'UPDATE work_orders SET lease_token_id = NULL WHERE id = :id', { id }),
  );
}

/** Has the leases of a token end now, as if their hours were over. */
export function endLeasesOfToken({ db }: WorkspaceStore, tokenId: string): void {
  writeTx(db, () =>
    run(
      db,
      `UPDATE work_orders SET lease_expires_at = :now
       WHERE lease_token_id = :tokenId AND lease_expires_at > :now`,
      { tokenId, now: isoUtcNow() },
    ),
  );
}

/** Whether a lease ends later than any can that is taken now: the clock was far ahead when it was taken. */
export function hasLeaseAhead({ db }: WorkspaceStore): boolean {
  const { leaseEnd } = leaseFrom(new Date(), LONGEST_LEASE_HOURS);
  return get(db, 'SELECT 1 FROM work_orders WHERE lease_expires_at > :leaseEnd', { leaseEnd }) !== null;
}

/** Gives the agents with such a lease the usual hours from now. */
export function shortenLeasesAhead({ db }: WorkspaceStore): void {
  const { leaseEnd: longest } = leaseFrom(new Date(), LONGEST_LEASE_HOURS);
  const { leaseEnd: usual } = leaseFrom(new Date(), USUAL_LEASE_HOURS);
  writeTx(db, () =>
    run(db, 'UPDATE work_orders SET lease_expires_at = :usual WHERE lease_expires_at > :longest', {
      usual,
      longest,
    }),
  );
}

function leaseFrom(now: Date, asked: number): { now: string; leaseEnd: string } {
  const hours = Math.min(Math.max(asked, 1), LONGEST_LEASE_HOURS);
  return {
    now: isoUtcNow(now),
    leaseEnd: isoUtcNow(new Date(now.getTime() + hours * HOUR_MS)),
  };
}
