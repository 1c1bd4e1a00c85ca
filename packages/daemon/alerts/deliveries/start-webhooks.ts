import type { JobState } from '#engine/storage/control/jobs.ts';
import { steadyTime } from '#engine/storage/control/noted-time.ts';
import {
  type DeliveryRow,
  queuedDeliveries,
  settleDelivery,
} from '#engine/storage/workspace/alert-deliveries.ts';
import type { JobView } from '#shared/daemon-registry/outputs/jobs.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { MOST_JOBS } from '../../jobs/job-page.ts';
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
  const started = new Map<string | null, JobView>();
  const state: JobState[] = ['queued', 'running', 'interrupted', 'cancelled'];
  for (const job of jobs.list({ kind: 'webhook_delivery', state, limit: MOST_JOBS }).jobs) {
    started.getOrInsert(job.idempotencyKey, job);
  }
  const now = steadyTime(stores.control);
  for (const delivery of queued) {
    const job = started.get(jobKey(delivery));
    if (job && (!job.terminal || job.result?.paused === true)) continue;
    // A restored backup may hold some that were sent long ago.
    const isTooLate = now.getTime() - Date.parse(delivery.at) > DAY_MS;
    // An older job was another delivery's: in a database that was lost and begun anew, their numbers come again.
    const isCancelled = job?.state === 'cancelled' && job.createdAt >= delivery.at;
    const over = isCancelled ? 'cancelled' : isTooLate ? 'too_late' : null;
    if (over === null) startWebhook(service, delivery, 'scheduler');
    else settleDelivery(stores.workspace, delivery.id, 'failed', over, isoUtcNow(now));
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
