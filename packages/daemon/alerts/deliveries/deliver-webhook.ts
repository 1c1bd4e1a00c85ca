import { type DeliveryRow, getDelivery, settleDelivery } from '#engine/storage/workspace/alert-deliveries.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { type JobHelpers, JobPause } from '../../jobs/job.ts';
import { pause } from '../../jobs/pause.ts';
import { SECRETS } from '../../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../../service-context.ts';
import { HttpFailure } from '../../sources/http/http-failure.ts';
import { alertSettings } from '../alert-settings.ts';
import { messageOf, signedHeaders, type WebhookMessage } from './webhook-message.ts';

/** How far the tries of one delivery have come. */
export interface WebhookProgress {
  attempts: number;
  /** The status of the last answer, or null when there was none. */
  status: number | null;
  /** What was wrong with the last try, as a sentence without its full stop. */
  problem: string | null;
}

const TIMEOUT_MS = 10_000;
/** A receiver that is just being restarted is back within seconds. */
const SHORT_PAUSES_MS = [2_000, 8_000];
/** One that isn't is left alone for longer and longer, while other deliveries have their turn. */
const LONG_PAUSES_MS = [5, 30, 120, 480].map((minutes) => minutes * MINUTE_MS);
/** Statuses below 500 that ask for another try. */
const PASSING = [408, 425, 429];
const NOTHING_YET: WebhookProgress = { attempts: 0, status: null, problem: null };

/** Sends one delivery to the owner's webhook, until it is taken or refused for good. */
export async function deliverWebhook(
  { deliveryId }: { deliveryId: number },
  helpers: JobHelpers,
): Promise<WebhookProgress> {
  const { service, signal } = helpers;
  const { stores, clock, secrets } = service;
  let progress = (helpers.cursor as WebhookProgress | null) ?? NOTHING_YET;
  const delivery = getDelivery(stores.workspace, deliveryId);
  if (delivery?.outcome !== 'queued') return progress;
  const settle = (outcome: DeliveryRow['outcome'], reason: string | null) =>
    settleDelivery(stores.workspace, deliveryId, outcome, reason, isoUtcNow());

  const message = messageOf(service, delivery);
  if (!message || !alertSettings(stores.control).webhook.enabled) {
    settle('failed', message ? 'turned_off' : 'over');
    return progress;
  }
  const url = await secrets.read(SECRETS.alertWebhookAddress);
  const secret = await secrets.read(SECRETS.alertWebhook);
  if (url === null || secret === null) {
    settle('failed', 'no_secret');
    throw new AppError(
      'conflict',
      "The webhook's address or signing secret is no longer in the keyring.",
      {},
      'Save its address again in Settings, under Alerts and notifications.',
    );
  }

  let isRefused = false;
  for (const pauseMs of [...SHORT_PAUSES_MS, null]) {
    const answer = await send(service, url, message, secret, signal);
    progress = { attempts: progress.attempts + 1, status: answer.status, problem: answer.problem };
    helpers.saveCursor(progress);
    if (answer.problem === null) {
      settle('sent', null);
      return progress;
    }
    isRefused = answer.isFinal;
    if (isRefused) break;
    if (pauseMs !== null) await pause(clock, pauseMs, signal);
  }
  const longPauseMs = LONG_PAUSES_MS[Math.floor(progress.attempts / (SHORT_PAUSES_MS.length + 1)) - 1];
  if (!isRefused && longPauseMs !== undefined) {
    const again = new Date(Date.now() + longPauseMs);
    throw new JobPause('rate', again, `The webhook was not delivered yet: ${progress.problem}.`);
  }
  settle('failed', progress.problem);
  throw new AppError(
    'provider_unavailable',
    `The webhook was not delivered: ${progress.problem}.`,
    {},
    'Check its address in Settings, under Alerts and notifications, and send a test.',
  );
}

interface Answer extends Omit<WebhookProgress, 'attempts'> {
  /** The receiver said no, so that asking again would get the same answer. */
  isFinal: boolean;
}

async function send(
  { http }: ServiceContext,
  url: string,
  message: WebhookMessage,
  secret: string,
  signal: AbortSignal,
): Promise<Answer> {
  try {
    const { status } = await http.request({
      url,
      method: 'POST',
      headers: signedHeaders(message, secret, new Date()),
      body: message.body,
      timeoutMs: TIMEOUT_MS,
      maxBytes: 10_000,
      tooLong: 'cut',
      signal,
    });
    const isTaken = status >= 200 && status < 300;
    return {
      status,
      problem: isTaken ? null : `${new URL(url).host} answered with HTTP ${status}`,
      isFinal: status < 500 && !PASSING.includes(status),
    };
  } catch (error) {
    if (!(error instanceof HttpFailure)) throw error;
    const problem = error.message.replace(/\.$/, '');
    return { status: null, problem, isFinal: error.reason === 'blocked_by_guard' };
  }
}
