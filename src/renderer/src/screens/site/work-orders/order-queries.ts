import { useCall } from '../../../bridge/use-call.ts';

export function useWorkOrders(siteUid: string) {
  return useCall(
    'workOrders.list',
    { siteUid },
    { siteUid, invalidateDomains: ['work_orders', 'timeline', 'runs'] },
  );
}

export function useInspections(siteUid: string) {
  return useCall('urlInspection.list', { siteUid }, { siteUid, invalidateDomains: ['work_orders', 'runs'] });
}
