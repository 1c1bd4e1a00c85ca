import { steadyTime } from '#engine/storage/control/noted-time.ts';
import {
  countShown,
  type DeliveryRow,
  queuedDeliveries,
  settleDelivery,
} from '#engine/storage/workspace/alert-deliveries.ts';
import { getAlert } from '#engine/storage/workspace/alerts.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import type { AppLink } from '#shared/app-links/app-link.ts';
import { DAY_MS, HOUR_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { isWithin, timeOfDay } from '#shared/time-of-day.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { digestBefore } from '../alert-digest.ts';
import { alertSettings } from '../alert-settings.ts';
import { alertNotification, type DesktopNotification, digestNotification } from '../desktop/notifier.ts';
import { openPlace } from '../open-place.ts';

interface Waiting {
  delivery: DeliveryRow;
  notification: DesktopNotification;
  place: AppLink;
}

const MOST_NAMED = 4;

/**
 * Shows what waits to be shown, as far as quiet hours and the hourly limit let it. What goes over the limit is told
 * together, in the last notification that the hour has left.
 */
export async function showNotifications(service: ServiceContext): Promise<void> {
  const { stores } = service;
  const { quietHours, rateLimitPerHour, timeZone } = alertSettings(stores.control);
  const now = new Date();
  const isQuiet = quietHours.enabled && isWithin(timeOfDay(now, timeZone), quietHours.start, quietHours.end);
  const waiting = queuedDeliveries(stores.workspace, 'desktop')
    .map((delivery) => worthShowing(service, delivery, now))
    .filter((one) => one !== null)
    // The digest comes at the time that the owner chose, quiet hours or not.
    .filter(({ delivery }) => !isQuiet || isDigest(delivery))
    // First, since it would be lost among the alerts of a bad night that are told together.
    .sort((one, other) => Number(isDigest(other.delivery)) - Number(isDigest(one.delivery)));
  const left = rateLimitPerHour - countShown(stores.workspace, isoUtcNow(new Date(now.getTime() - HOUR_MS)));
  if (waiting.length === 0 || left <= 0) return;

  const alone = waiting.length <= left ? waiting : waiting.slice(0, left - 1);
  for (const { delivery, notification, place } of alone) await show(service, [delivery], notification, place);
  const together = waiting.slice(alone.length);
  if (together.length === 0) return;
  const deliveries = together.map(({ delivery }) => delivery);
  await show(service, deliveries, summed(together), { kind: 'inbox' });
}

/** Null for what has been settled without being shown. */
function worthShowing({ stores }: Stored, delivery: DeliveryRow, now: Date): Waiting | null {
  const { workspace, control } = stores;
  const settle = (outcome: DeliveryRow['outcome'], reason: string) => {
    settleDelivery(workspace, delivery.id, outcome, reason, isoUtcNow(now));
    return null;
  };
  // Notices get this old over a long sleep, or come back with a restored backup.
  if (steadyTime(control).getTime() - Date.parse(delivery.at) > DAY_MS) return settle('failed', 'too_late');
  const { desktop, kinds } = alertSettings(control);
  if (!desktop.enabled) return settle('failed', 'turned_off');
  if (isDigest(delivery)) {
    const notification = digestNotification(digestBefore({ stores }, delivery.at));
    return { delivery, notification, place: { kind: 'digest' } };
  }
  const alert = getAlert(workspace, delivery.alert_key!);
  const site = alert && getSite(workspace, alert.site_uid);
  if (!site || alert.state === 'cleared' || alert.occurrence !== delivery.occurrence) {
    // Nobody needs to be interrupted for it any more. The digest tells of it.
    return settle('grouped', 'over');
  }
  if (!kinds[alert.kind]) return settle('failed', 'turned_off');
  return {
    delivery,
    notification: alertNotification(alert.kind, site.name, JSON.parse(alert.evidence_json).summary),
    place: { kind: 'alert', siteUid: alert.site_uid, alertKey: alert.alert_key },
  };
}

function isDigest({ purpose }: DeliveryRow): boolean {
  return purpose === 'digest';
}

function summed(waiting: Waiting[]): DesktopNotification {
  const titles = waiting.map(({ notification }) => notification.title);
  const unnamed = titles.length - MOST_NAMED;
  const rest = unnamed > 0 ? ` And ${unnamed} more.` : '';
  return { title: `${titles.length} more alerts`, body: `${titles.slice(0, MOST_NAMED).join('. ')}.${rest}` };
}

async function show(
  service: ServiceContext,
  deliveries: DeliveryRow[],
  notification: DesktopNotification,
  place: AppLink,
): Promise<void> {
  const { stores, notifier } = service;
  const settle = (outcome: DeliveryRow['outcome'], reason: string | null) => {
    for (const [index, { id }] of deliveries.entries()) {
      const own = outcome === 'sent' && index > 0 ? 'grouped' : outcome;
      settleDelivery(stores.workspace, id, own, reason, isoUtcNow());
    }
  };
  // Put down beforehand, so that a service that ends just now doesn't show it a second time.
  settle('sent', 'unconfirmed');
  const { outcome, reason } = await notifier.show(notification, () => openPlace(service, place));
  settle(outcome === 'turned_off' ? 'failed' : outcome, reason);
}
