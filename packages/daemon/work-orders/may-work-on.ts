import type { WorkOrderLeaseRow } from '#engine/storage/control/work-order-leases.ts';
import { getWorkOrderLease } from '#engine/storage/control/work-order-leases.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Caller } from '../server/caller.ts';
import type { ServiceContext } from '../service-context.ts';

/** The lease that keeps others from an order. One whose hours are over keeps nobody from it. */
export function heldLease(
  { control }: Pick<ServiceContext['stores'], 'control'>,
  { id, lease_expires_at: end }: WorkOrderRow,
): WorkOrderLeaseRow | null {
  const lease = getWorkOrderLease(control, id);
  return end !== null && end <= isoUtcNow() ? null : lease;
}

export function isHolder(lease: WorkOrderLeaseRow | null, caller: Caller): boolean {
  return lease !== null && lease.token_id === (caller.role === 'owner' ? null : caller.profileId);
}

/** While an agent has an order, only it and the owner may do anything with it. */
export function assertMayWorkOn(stores: ServiceContext['stores'], order: WorkOrderRow, caller: Caller): void {
  const lease = heldLease(stores, order);
  if (!lease || caller.role === 'owner' || isHolder(lease, caller)) return;
  throw new AppError(
    'conflict',
    'Somebody else has the lease on this Work Order.',
    { reason: 'leased_to_other', id: order.id },
    'Take another one, or wait until this lease has ended.',
  );
}
