import { getJob } from '#engine/storage/control/jobs.ts';
import { getDelivery, queueDelivery, settleDelivery } from '#engine/storage/workspace/alert-deliveries.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { DesktopTest, WebhookTest } from '#shared/daemon-registry/outputs/alert-delivery.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../../service-context.ts';
import { alertSettings } from '../alert-settings.ts';
import { openPlace } from '../open-place.ts';
import type { WebhookProgress } from './deliver-webhook.ts';
import { startWebhook } from './start-webhooks.ts';

const LONGEST_WAIT_MS = 60_000;

/** Sends a test event to the webhook the way alerts go there, and tells how far it got within a minute. */
export async function testWebhook(service: ServiceContext): Promise<WebhookTest> {
  const { control, workspace } = service.stores;
  if (!alertSettings(control).webhook.enabled) {
    return { delivered: false, status: null, attempts: 0, reason: 'the webhook is off', jobId: null };
  }
  const at = isoUtcNow();
  const delivery = queueDelivery(workspace, { channel: 'webhook', purpose: 'test', at })!;
  const { job } = startWebhook(service, delivery, 'owner');
  const { error } = (await service.jobs.wait(job.id, LONGEST_WAIT_MS)).job;

  const cursor = getJob(control, job.id)?.cursor_json;
  const { attempts, status, problem }: WebhookProgress = cursor
    ? JSON.parse(cursor)
    : { attempts: 0, status: null, problem: null };
  const { outcome, reason } = getDelivery(workspace, delivery.id)!;
  const sent = { delivered: outcome === 'sent', status, attempts, jobId: job.id };
  // The keyring gave no address or no secret.
  if (attempts === 0 && error) return { ...sent, reason: `nothing could be sent (${error.message})` };
  const stillSending = ['still sending', problem].filter(Boolean).join(': ');
  return { ...sent, reason: outcome === 'queued' ? stillSending : (problem ?? reason) };
}

/** Shows a test notification now, whatever the settings say, and tells what the system said of it. */
export async function testDesktop(service: ServiceContext): Promise<DesktopTest> {
  const { stores, notifier } = service;
  const notification = {
    title: `Test from ${PRODUCT_NAME}`,
    body: 'New high-severity alerts will show like this.',
  };
  const shown = await notifier.show(notification, () => openPlace(service, { kind: 'inbox' }));
  const at = isoUtcNow();
  const { id } = queueDelivery(stores.workspace, { channel: 'desktop', purpose: 'test', at })!;
  const outcome = shown.outcome === 'turned_off' ? 'failed' : shown.outcome;
  settleDelivery(stores.workspace, id, outcome, shown.reason, at);
  return {
    ...shown,
    notifier: await notifier.state(),
    desktopEnabled: alertSettings(stores.control).desktop.enabled,
  };
}
