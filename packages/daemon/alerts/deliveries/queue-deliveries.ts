import { queueDelivery } from '#engine/storage/workspace/alert-deliveries.ts';
import type { AlertRow } from '#engine/storage/workspace/alerts.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../../service-context.ts';
import { alertSettings } from '../alert-settings.ts';

/** Puts down whom to tell of a new alert. Only what is urgent interrupts the owner. */
export function queueAlert({ stores }: ServiceContext, alert: AlertRow): void {
  const { kinds, desktop, webhook } = alertSettings(stores.control);
  if (!kinds[alert.kind]) return;
  const delivery = { ...alert, purpose: 'alert', at: isoUtcNow() } as const;
  if (desktop.enabled && alert.severity === 'high') {
    queueDelivery(stores.workspace, { ...delivery, channel: 'desktop' });
  }
  if (webhook.enabled) queueDelivery(stores.workspace, { ...delivery, channel: 'webhook' });
}
