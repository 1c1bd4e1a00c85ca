import {
  type DeliveryRow,
  queuedDeliveries,
  settleDelivery,
} from '#engine/storage/workspace/alert-deliveries.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { StartedJob } from '../../jobs/job-runner.ts';
import { SECRETS } from '../../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../../service-context.ts';
import type { WebhookProgress } from './deliver-webhook.ts';

/** Starts a job for everything that waits for the webhook and has none, also when a crash came in between. */
export async function startWebhooks(service: ServiceContext): Promise<void> {
  const { stores, jobs, secrets } = service;
  const queued = queuedDeliveries(stores.workspace, 'webhook');
  if (queued.length === 0) return;
  // While the keyring is closed each round would add a job that fails. What waits goes out once it opens.
  const isOpen = await secrets.read(SECRETS.alertWebhook).then(
    () => true,
    () => false,
  );
  if (!isOpen) return;
  const live = jobs.list({
    kind: 'webhook_delivery',
    state: ['queued', 'running', 'interrupted'],
    limit: 200,
  });
  const underWay = new Set(
    live.jobs
      .filter(({ state, result }) => state !== 'interrupted' || result?.paused === true)
      .map(({ idempotencyKey }) => idempotencyKey),
  );
  const now = new Date();
  for (const delivery of queued) {
    if (underWay.has(jobKey(delivery))) continue;
    // A restored backup may hold some that were sent long ago.
    if (now.getTime() - Date.parse(delivery.at) > DAY_MS) {
      settleDelivery(stores.workspace, delivery.id, 'failed', 'too_late', isoUtcNow(now));
    } else startWebhook(service, delivery, 'scheduler');
  }
}

export function startWebhook(
  { jobs }: ServiceContext,
  delivery: DeliveryRow,
  actor: string,
): StartedJob<WebhookProgress> {
  return jobs.start('webhook_delivery', {
    payload: { deliveryId: delivery.id },
    actor,
    idempotencyKey: jobKey(delivery),
  });
}

function jobKey({ id }: DeliveryRow): string {
  return `delivery:${id}`;
}
