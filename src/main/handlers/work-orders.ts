import type { AppHandlers, Daemon } from './app-handlers.ts';
import { toWorkOrderItem } from './work-order-item.ts';

export function workOrderHandlers(daemon: Daemon) {
  return {
    'workOrders.answer': async ({ id, answer, eventId }) => {
      const { workOrder, event } = await daemon.call('workOrders.answer', {
        id,
        answer,
        ...(eventId && { eventId }),
      });
      return { workOrder: toWorkOrderItem(workOrder), event };
    },
  } satisfies Partial<AppHandlers>;
}
