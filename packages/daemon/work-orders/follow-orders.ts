import { getSite } from '#engine/storage/workspace/sites.ts';
import {
  hasLeaseAhead,
  listLapsedClaims,
  shortenLeasesAhead,
} from '#engine/storage/workspace/work-order-claims.ts';
import { updateWorkOrderStatus } from '#engine/storage/workspace/work-order-progress.ts';
import { listHeldWorkOrders, type WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { endLapsedLeases } from './lease.ts';
import { targetFreezes, targetsOf } from './targets.ts';

/** Takes orders back from agents that have gone, so that others can have them. */
export const endLeasesInTime: DueTask = {
  name: 'end_work_order_leases',
  isDue: (_lastDone, { stores: { workspace } }) =>
    listLapsedClaims(workspace, isoUtcNow()).length > 0 || hasLeaseAhead(workspace),
  async run({ service: { stores } }) {
    shortenLeasesAhead(stores.workspace);
    return { expiredWorkOrderLeases: endLapsedLeases(stores) };
  },
};

/** Gives out the orders that were held back, once no release freezes any of their pages. */
export const releaseHeldOrders: DueTask = {
  name: 'release_held_work_orders',
  isDue: (_lastDone, { stores }) => thawedOrders(stores.workspace).length > 0,
  async run({ service: { stores } }) {
    for (const { id } of thawedOrders(stores.workspace)) {
      updateWorkOrderStatus(stores.workspace, id, { status: 'ready' });
    }
    return {};
  },
};

function thawedOrders(workspace: WorkspaceStore): WorkOrderRow[] {
  const held = Map.groupBy(listHeldWorkOrders(workspace), ({ site_uid }) => site_uid);
  return [...held].flatMap(([siteUid, orders]) => {
    const site = getSite(workspace, siteUid);
    if (!site) return [];
    const isFrozen = targetFreezes(workspace, site);
    return orders.filter((order) => !isFrozen(targetsOf(order)));
  });
}
