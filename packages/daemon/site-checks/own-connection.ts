import { get } from '#engine/storage/query.ts';
import { addNetworkProbe, getLatestNetworkProbe } from '#engine/storage/workspace/network-probes.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';

/** From where sites are checked, as it is stored with each check. */
export const VANTAGE = 'this_computer';

/** A host that is as good as always there, and that the service talks to anyway. */
const ALWAYS_THERE = 'https://www.googleapis.com/';
const TIMEOUT_MS = 5_000;
const STILL_TRUE_MS = 30_000;
const OFFLINE = 'offline';

export function offline(): AppError {
  return new AppError(
    'provider_unavailable',
    'This computer has no internet connection.',
    { reason: OFFLINE },
    'Once it has, the next snapshot makes up for it.',
  );
}

export function isOffline(error: unknown): boolean {
  return error instanceof AppError && error.details.reason === OFFLINE;
}

/** For so long an answer from any site shows that this computer is online. Rounds of checks come every five minutes. */
const ANSWERED_LATELY_MS = 10 * MINUTE_MS;

/** Whether there is any use in asking the internet for something: just after waking, a computer may still be offline. */
export async function isConnected(service: ServiceContext, signal: AbortSignal): Promise<boolean> {
  const { stores } = service;
  const lately = isoUtcNow(new Date(Date.now() - ANSWERED_LATELY_MS));
  const probe = getLatestNetworkProbe(stores.workspace);
  // It may have gone offline after that answer.
  const since = probe?.ok === 0 && probe.checked_at > lately ? probe.checked_at : lately;
  const answered = `SELECT 1 FROM site_checks WHERE checked_at > :since AND outcome IN ('ok', 'http_status') LIMIT 1`;
  return get(stores.workspace.db, answered, { since }) !== null || isOnline(service, signal);
}

/** Whether this computer itself reaches the internet. To be asked when a site doesn't answer. */
export async function isOnline({ stores, http }: ServiceContext, signal: AbortSignal): Promise<boolean> {
  const now = new Date();
  const latest = getLatestNetworkProbe(stores.workspace);
  const age = latest ? Math.abs(now.getTime() - Date.parse(latest.checked_at)) : Number.POSITIVE_INFINITY;
  if (latest && age < STILL_TRUE_MS) return latest.ok === 1;
  const failure = await http
    .request({ url: ALWAYS_THERE, method: 'HEAD', maxRedirects: 0, timeoutMs: TIMEOUT_MS, signal })
    .then(() => null)
    .catch((error) => {
      if (error instanceof HttpFailure) return error;
      throw error;
    });
  addNetworkProbe(stores.workspace, {
    checkedAt: isoUtcNow(now),
    vantage: VANTAGE,
    ok: failure === null,
    detail: failure?.reason ?? null,
  });
  return failure === null;
}
