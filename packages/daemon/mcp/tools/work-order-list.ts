import { z } from 'zod';
import { intSchema, workOrderStatusSchema } from '#shared/daemon-registry/primitives.ts';
import { madeTool, siteUid } from '../agent-tool.ts';

/** Without the briefs and facts, which would fill an agent's memory: each order's own package has them. */
export const workOrderList = madeTool({
  about: 'The Work Orders in short. Those with the status "ready" or "abandoned" can be claimed.',
  takes: z.strictObject({
    siteUid: siteUid.exactOptional(),
    status: workOrderStatusSchema.exactOptional(),
    limit: intSchema.min(1).max(200).exactOptional(),
  }),
  async answer(filter, ask) {
    const { workOrders, ...cut } = await ask('workOrders.list', { limit: 50, ...filter });
    return {
      ...cut,
      workOrders: workOrders.map((order) => ({
        workOrderId: order.id,
        site: order.site_uid,
        title: order.title,
        kind: order.kind,
        status: order.status,
        priority: order.priority_score,
        targetUrls: JSON.parse(order.target_urls_json),
        leaseExpiresAt: order.lease_expires_at,
        createdAt: order.created_at,
      })),
    };
  },
});
