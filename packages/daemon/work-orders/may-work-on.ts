import { steadyTime } from '#engine/storage/control/noted-time.ts';
import type { WorkOrderLeaseRow } from '#engine/storage/control/work-order-leases.ts';
import { getWorkOrderLease } from '#engine/storage/control/work-order-leases.ts';
import { getAcceptedSubmission } from '#engine/storage/control/work-order-submissions.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Caller } from '../caller.ts';
import type { ServiceContext } from '../service-context.ts';

/**
 * The lease that keeps others from an order. One whose hours are over keeps nobody from it, nor does one on an order that
 * nobody has claimed, as after a crash in the middle of a claim.
 */
export function heldLease(
  { control }: Pick<ServiceContext['stores'], 'control'>,
  { id, status, lease_expires_at: end }: WorkOrderRow,
): WorkOrderLeaseRow | null {
  if (status === 'ready') return null;
  const lease = getWorkOrderLease(control, id);
  return end !== null && end <= isoUtcNow(steadyTime(control)) ? null : lease;
}

export function isHolder(lease: WorkOrderLeaseRow | null, caller: Caller): boolean {
  return lease !== null && lease.token_id === (caller.role === 'owner' ? null : caller.profileId);
}

/**
 * While an agent has an order, only it and the owner may do anything with it. Work that has passed its checks stays the
 * agent's who submitted it, though its lease has ended.
 */
export function assertMayWorkOn(stores: ServiceContext['stores'], order: WorkOrderRow, caller: Caller): void {
  if (caller.role === 'owner') return;
  const submitted = order.status === 'pr_open' ? getAcceptedSubmission(stores.control, order.id) : null;
  const holder = submitted ?? heldLease(stores, order);
  if (!holder || holder.token_id === caller.profileId) return;
  throw new AppError(
    'conflict',
    submitted
      ? 'The checked work on this Work Order is somebody else’s.'
      : 'Somebody else has the lease on this Work Order.',
    { reason: submitted ? 'submitted_by_other' : 'leased_to_other', id: order.id },
    submitted
      ? 'Take another one, or wait until the owner has made this one ready again.'
      : 'Take another one, or wait until this lease has ended.',
  );
}
