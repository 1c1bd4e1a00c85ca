/*
 * Binds the bridge calls about a site's orders to their arguments and to the data domains named
 * for their invalidation, so that the components using a hook ask in the same way.
 */
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { useCall } from '../../../bridge/use-call.ts';

export function useWorkOrders(siteUid: string) {
  return useCall(
    'workOrders.list',
    { siteUid },
    { siteUid, invalidateDomains: ['work_orders', 'timeline', 'runs'] },
  );
}

/** What an agent has done with an order. */
export function useSubmission({ id, site_uid: siteUid }: Pick<WorkOrderItem, 'id' | 'site_uid'>) {
  // The order's id alone is the argument of the call; its site goes into the options.
  return useCall('workOrders.submission', { id }, { siteUid, invalidateDomains: ['work_orders', 'triage'] });
}

export function useInspections(siteUid: string) {
  return useCall('urlInspection.list', { siteUid }, { siteUid, invalidateDomains: ['work_orders', 'runs'] });
}
