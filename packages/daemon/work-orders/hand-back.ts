import { steadyTime } from '#engine/storage/control/noted-time.ts';
import { releaseWorkOrderClaim } from '#engine/storage/workspace/work-order-claims.ts';
import { updateWorkOrderStatus } from '#engine/storage/workspace/work-order-progress.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';
import { endLease } from './lease.ts';

/** Gives an order to the agent whose lease still runs, or else to whoever takes it next. */
export function handBack(
  stores: ServiceContext['stores'],
  { id, claimed_by_agent: holder, lease_expires_at: leaseEnd }: WorkOrderRow,
): WorkOrderRow {
  const isHeld = holder !== null && leaseEnd !== null && leaseEnd > isoUtcNow(steadyTime(stores.control));
  const claimed = () => updateWorkOrderStatus(stores.workspace, id, { status: 'claimed' })!;
  if (isHeld) return claimed();
  return endLease(stores, id, () => {
    claimed();
    return releaseWorkOrderClaim(stores.workspace, id);
  });
}
