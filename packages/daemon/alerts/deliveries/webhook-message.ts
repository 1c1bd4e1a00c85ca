import { createHmac } from 'node:crypto';
import { get } from '#engine/storage/query.ts';
import type { DeliveryRow } from '#engine/storage/workspace/alert-deliveries.ts';
import type { AlertEventRow } from '#engine/storage/workspace/alert-events.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { cutText } from '#shared/cut-text.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import type { Stored } from '../../service-context.ts';
import { digestBefore } from '../alert-digest.ts';
import {
  alertNotification,
  asMarkup,
  type DesktopNotification,
  digestNotification,
} from '../desktop/notifier.ts';

/** Discord refuses a longer message. */
const LONGEST_WORDS = 2_000;

/** What a webhook is sent. Every try of one delivery has the same id, by which a receiver can tell repeats. */
export interface WebhookMessage {
  id: string;
  body: string;
}

/** Null when there is nothing left to tell, since the site was removed. */
export function messageOf({ stores }: Stored, delivery: DeliveryRow): WebhookMessage | null {
  const { purpose, alert_key, occurrence, at } = delivery;
  const message = (id: string, type: string, data: object, shown: DesktopNotification) => ({
    id: `${type}:${id}`,
    body: JSON.stringify({ type, timestamp: at, data, ...chatMessage(shown) }),
  });
  if (purpose === 'test') {
    const shown = { title: `Test from ${PRODUCT_NAME}`, body: 'New alerts will show like this.' };
    return message(`${delivery.id}:${at}`, 'test', { message: `A test event from ${PRODUCT_NAME}.` }, shown);
  }
  if (purpose === 'digest') {
    const digest = digestBefore({ stores }, at);
    return message(at, 'alert.digest', digest, digestNotification(digest));
  }
  const alert = openedAlert({ stores }, delivery);
  if (!alert) return null;
  const shown = alertNotification(alert.kind, alert.site.name, alert.summary);
  return message(`${alert_key}:${occurrence}`, 'alert.opened', alert, shown);
}

/** Slack shows the text and Discord the content. A name like "@everyone" in it calls nobody in either. */
function chatMessage({ title, body }: DesktopNotification) {
  const words = cutText(`${title}\n${body}`, LONGEST_WORDS);
  return { text: asMarkup(words), content: words, allowed_mentions: { parse: [] } };
}

/**
 * The headers by which the receiver knows that a message is ours and new. They follow the common form for signed
 * webhooks (Standard Webhooks), for which there are libraries.
 */
export function signedHeaders(
  { id, body }: WebhookMessage,
  secret: string,
  now: Date,
): Record<string, string> {
  const timestamp = String(Math.floor(now.getTime() / 1000));
  const key = Buffer.from(secret.replace(/^whsec_/, ''), 'base64');
  const signature = createHmac('sha256', key).update(`${id}.${timestamp}.${body}`).digest('base64');
  return {
    'content-type': 'application/json',
    'webhook-id': id,
    'webhook-timestamp': timestamp,
    'webhook-signature': `v1,${signature}`,
  };
}

/** The alert as it was when it opened, whatever has become of it since. */
function openedAlert({ stores }: Stored, delivery: DeliveryRow) {
  const { workspace } = stores;
  const { alert_key: key, occurrence } = delivery;
  const event = get<AlertEventRow>(
    workspace.db,
    `SELECT * FROM alert_events
     WHERE alert_key = :key AND occurrence = :occurrence AND event IN ('opened', 'returned') ORDER BY id LIMIT 1`,
    { key, occurrence },
  );
  const site = event && getSite(workspace, event.site_uid);
  if (!site) return null;
  const { summary, ...evidence } = JSON.parse(event.data_json);
  return {
    key,
    occurrence,
    kind: event.kind,
    label: INBOX_KINDS[event.kind].label,
    severity: event.severity,
    openedAt: event.at,
    summary,
    evidence,
    site: { siteUid: site.site_uid, name: site.name, url: site.url },
  };
}
