import { saveWorkOrderEvent, workOrderEvent } from '#engine/storage/control/work-order-events.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkOrderEvent } from '#shared/daemon-registry/work-order-submission.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';

/** Keeps in an order's log what somebody did with it. */
export function logEvent(
  { control }: Pick<ServiceContext['stores'], 'control'>,
  { id: workOrderId, site_uid: siteUid }: WorkOrderRow,
  actor: string,
  kind: WorkOrderEvent['kind'],
  body: Record<string, unknown> = {},
): WorkOrderEvent {
  const event = { workOrderId, siteUid, kind, actor, body, now: isoUtcNow() };
  return workOrderEvent(saveWorkOrderEvent(control, event));
}
