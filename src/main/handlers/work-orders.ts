import type { AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';
import { toWorkOrderItem } from './work-order-item.ts';

/** A push takes as long as the line and the other end let it. */
const SHIPPING_MS = 300_000;

export function workOrderHandlers(daemon: Daemon) {
  return {
    'workOrders.list': async ({ siteUid, status }) => {
      const { workOrders, ...answer } = await daemon.call('workOrders.list', {
        siteUid,
        ...given({ status }),
      });
      return { workOrders: workOrders.map(toWorkOrderItem), ...answer };
    },
    'workOrders.create': async ({ playbookSlug, briefMd, locality, ...order }) => {
      const { workOrder, ...answer } = await daemon.call('workOrders.create', {
        ...order,
        ...(playbookSlug && { playbookSlug }),
        ...(briefMd && { briefMd }),
        ...(locality && { locality }),
      });
      return { workOrder: toWorkOrderItem(workOrder), ...answer };
    },
    'workOrders.answer': async ({ id, answer, eventId }) => {
      const { workOrder, event } = await daemon.call('workOrders.answer', {
        id,
        answer,
        ...(eventId && { eventId }),
      });
      return { workOrder: toWorkOrderItem(workOrder), event };
    },
    'workOrders.submission': async (order) => {
      const { workOrder, ...answer } = await daemon.call('workOrders.submission', order);
      return { workOrder: toWorkOrderItem(workOrder), ...answer };
    },
    'workOrders.attachPr': async ({ id, prUrl }) => {
      const { workOrder, event } = await daemon.call('workOrders.attachPr', { id, prUrl });
      return { workOrder: toWorkOrderItem(workOrder), event };
    },
    'workOrders.cancel': async ({ id, reason }) => {
      const { workOrder, cancelledJobId } = await daemon.call('workOrders.cancel', {
        id,
        ...(reason && { reason }),
      });
      return { workOrder: toWorkOrderItem(workOrder), cancelledJobId };
    },
    'workOrders.releaseLease': async ({ id }) => {
      const { workOrder } = await daemon.call('workOrders.claim', { id, action: 'release' });
      return { workOrder: toWorkOrderItem(workOrder) };
    },
    'workOrders.setScope': async ({ id, scope }) => {
      const { workOrder } = await daemon.call('workOrders.setScope', { id, scope });
      return { workOrder: toWorkOrderItem(workOrder) };
    },
    'workOrders.bundlePr': async ({ title, ...orders }) => {
      const {
        siteUid: _,
        release: __,
        ...bundle
      } = await daemon.call('workOrders.bundlePr', { ...orders, ...(title && { title }) }, SHIPPING_MS);
      return bundle;
    },
    'workOrders.markMerged': async ({ id, commitSha, prUrl }) => {
      const { workOrder } = await daemon.call('workOrders.markMerged', {
        id,
        ...(commitSha && { commitSha }),
        ...(prUrl && { prUrl }),
        createRelease: true,
      });
      return { workOrder: toWorkOrderItem(workOrder) };
    },
  } satisfies Partial<AppHandlers>;
}
