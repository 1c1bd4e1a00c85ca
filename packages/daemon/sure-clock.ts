import { CLOCK_SLACK_MS, hasClockJumped, noteTime } from '#engine/storage/control/noted-time.ts';
import { hasTimesAhead } from '#engine/storage/workspace/correct-times-ahead.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from './service-context.ts';
import { readSetting } from './settings/workspace-settings.ts';

/** The service talks to it anyway. What any other page says of the time counts for nothing. */
const TELLS_THE_TIME = 'https://www.googleapis.com/';
const TIMEOUT_MS = 5_000;
/** Many clocks are some minutes off for years. Whoever asked for more would never again take theirs for right. */
const RIGHT_ENOUGH_MS = HOUR_MS;

export const CLOCK_IN_DOUBT =
  "This computer's clock may be wrong. What is due waits until the internet confirms the time.";

/**
 * Whether the clock may be wrong: it has jumped, or stands before something that was stored. A computer with an empty
 * clock battery starts years back, and one that slept for weeks looks the same until somebody is asked.
 */
export function isClockInDoubt(stores: ServiceContext['stores']): boolean {
  return hasClockJumped(stores.control) || isAnythingAhead(stores);
}

/** Whether something was stored at a time that is still to come. */
export function isAnythingAhead({ control, workspace }: ServiceContext['stores']): boolean {
  const soon = isoUtcNow(new Date(Date.now() + CLOCK_SLACK_MS));
  return hasTimesAhead(workspace, soon) || (readSetting(control, 'google.connected_at') ?? '') > soon;
}

/** Asks for the time where the clock is in doubt. Until this is true, nothing may be deleted or given up by its age. */
export async function isClockSure(service: ServiceContext): Promise<boolean> {
  const isSure = !isClockInDoubt(service.stores) || (await isConfirmed(service));
  if (isSure) noteTime(service.stores.control);
  return isSure;
}

/** For work that is kept under today's date: by a wrong clock it would pass for another day's, and none corrects that. */
export async function requireToday({ stores, scheduler }: ServiceContext): Promise<void> {
  if (!hasClockJumped(stores.control) || (await scheduler.allowed()) !== 'nothing') return;
  throw new AppError(
    'provider_unavailable',
    "This computer's clock may be wrong, so nothing is collected or judged by it.",
    { reason: 'clock_in_doubt' },
    "Set the computer's date and time, or connect it to the internet, then try again.",
  );
}

/** Has whatever follows go by a clock that is known to be right, as far as anybody can be asked. */
export async function settleClock(service: ServiceContext): Promise<void> {
  if (hasClockJumped(service.stores.control)) await isClockSure(service);
}

async function isConfirmed({ http, stopping }: ServiceContext): Promise<boolean> {
  try {
    const { status, headers } = await http.request({
      url: TELLS_THE_TIME,
      method: 'HEAD',
      maxRedirects: 0,
      timeoutMs: TIMEOUT_MS,
      signal: stopping,
    });
    // A network that wants a login first sends elsewhere, and goes by a clock of its own.
    if (status >= 300 && status < 400) return false;
    const told = Date.parse(headers.get('date') ?? '');
    return Math.abs(told - Date.now()) <= RIGHT_ENOUGH_MS;
  } catch (error) {
    // Its certificate holds by no clock that is years off.
    if (error instanceof AppError) return false;
    throw error;
  }
}
