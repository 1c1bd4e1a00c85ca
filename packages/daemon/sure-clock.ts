import {
  hasClockJumped,
  knownClockError,
  LONGEST_PAUSE_MS,
  noteClockError,
  noteTime,
  steadyTime,
} from '#engine/storage/control/noted-time.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { plural } from '#shared/plain-number.ts';
import type { ServiceContext, Stored } from './service-context.ts';
import { correctWhatIsAhead, isAnythingAhead } from './times-ahead.ts';

/** The service talks to it anyway. What any other page says of the time counts for nothing. */
const TELLS_THE_TIME = 'https://www.googleapis.com/';
const TIMEOUT_MS = 5_000;
/**
 * Many clocks are some minutes off for years, and where the time zone is wrong, some hours. Whoever asked for more would
 * never again take theirs for right.
 */
const RIGHT_ENOUGH_MS = LONGEST_PAUSE_MS;

/** It is unknown where nobody tells the time. */
export type ClockState = 'right' | 'wrong' | 'unknown';

const IN_DOUBT = "This computer's clock may be wrong";

/**
 * Whether the clock may be wrong: it has jumped, or stands before something that was stored. A computer with an empty
 * clock battery starts years back, and one that slept for weeks looks the same until somebody is asked.
 */
export function isClockInDoubt({ stores }: Stored): boolean {
  return hasClockJumped(stores.control) || isAnythingAhead({ stores });
}

/** Asks for the time where the clock is in doubt. Unless it is right, nothing may be deleted or given up by its age. */
export async function judgeClock(service: ServiceContext): Promise<ClockState> {
  const { control } = service.stores;
  if (isClockInDoubt(service)) {
    const error = (await askForError(service)) ?? knownClockError(control);
    if (error === null) return 'unknown';
    // Only what is later than both times: a clock that was set back has yet to reach what was rightly stored before.
    correctWhatIsAhead(service, new Date(Date.now() + Math.max(0, -error)));
    if (Math.abs(error) > RIGHT_ENOUGH_MS || isBehind(service) || isAnythingAhead(service)) {
      noteClockError(control, error);
      return 'wrong';
    }
  }
  noteTime(control);
  return 'right';
}

/** Whether the clock stands before a time at which it was right. It has passed that soon, unless it is days off. */
export function isBehind({ stores }: Stored): boolean {
  // Read first: where the clock hasn't jumped, it is the time of that moment.
  const lastRight = steadyTime(stores.control).getTime();
  return Date.now() < lastRight;
}

/** For work that is kept under today's date: by a wrong clock it would pass for another day's, and none corrects that. */
export async function requireToday(service: ServiceContext): Promise<void> {
  if (!hasClockJumped(service.stores.control) || (await service.scheduler.mayWork())) return;
  const error = clockErrorInWords(service);
  throw new AppError(
    'provider_unavailable',
    `${error ?? IN_DOUBT}, so nothing is collected or judged by it.`,
    { reason: 'clock_in_doubt' },
    error
      ? "Set this computer's date and time, then try again."
      : "Set the computer's date and time, or connect it to the internet, then try again.",
  );
}

/** Has whatever follows go by a clock that is known to be right, as far as anybody can be asked. */
export async function settleClock(service: ServiceContext): Promise<void> {
  if (hasClockJumped(service.stores.control)) await judgeClock(service);
}

/** Why not all that is due is done. */
export function whyWorkWaits(service: Stored): string {
  const error = clockErrorInWords(service);
  return error
    ? `${error}. What is due waits until its date and time are set.`
    : `${IN_DOUBT}. What is due waits until the internet confirms the time.`;
}

/** "This computer's clock is 20 days ahead". Null unless somebody has told the right time. */
export function clockErrorInWords({ stores }: Stored): string | null {
  const error = knownClockError(stores.control);
  if (error === null) return null;
  const off = Math.abs(error);
  const [length, unit] =
    off >= 2 * DAY_MS ? [DAY_MS, 'day'] : off >= 2 * HOUR_MS ? [HOUR_MS, 'hour'] : [MINUTE_MS, 'minute'];
  return `This computer's clock is ${plural(Math.round(off / length), unit)} ${error > 0 ? 'ahead' : 'behind'}`;
}

/** How many milliseconds the clock is ahead of the right time, or behind it when negative. Null where nobody tells. */
async function askForError({ http, stopping }: ServiceContext): Promise<number | null> {
  try {
    const { status, headers } = await http.request({
      url: TELLS_THE_TIME,
      method: 'HEAD',
      maxRedirects: 0,
      timeoutMs: TIMEOUT_MS,
      signal: stopping,
    });
    // A network that wants a login first sends elsewhere, and goes by a clock of its own.
    if (status >= 300 && status < 400) return null;
    const told = Date.parse(headers.get('date') ?? '');
    return Number.isNaN(told) ? null : Date.now() - told;
  } catch (error) {
    // Its certificate holds by no clock that is years off.
    if (error instanceof AppError) return null;
    throw error;
  }
}
