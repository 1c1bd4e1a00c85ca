import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { get } from '../query.ts';
import type { ControlStore } from './control-store.ts';
import { getConfig, setOwnConfig } from './service-config.ts';

const NOTED = 'clock.noted_at';
/**
 * A service that only the daily run starts notes the time once a day: a quarter of an hour later on some days, and another
 * hour where summer time ends.
 */
const LONGEST_PAUSE_MS = DAY_MS + 2 * HOUR_MS;
/** A clock is put right by seconds all the time. */
export const CLOCK_SLACK_MS = 5 * MINUTE_MS;

/** To be called before a start of the service writes anything: until now, whatever was kept last tells when it ran. */
export function beginToNoteTime(control: ControlStore): void {
  if (getConfig(control, NOTED) === null) {
    const kept = get<{ latest: string }>(control.db, 'SELECT max(updated_at) AS latest FROM service_config');
    setOwnConfig(control, NOTED, kept!.latest);
  }
  if (!hasClockJumped(control)) noteTime(control);
}

/** Notes that the clock is right now, as far as the service can tell. */
export function noteTime(control: ControlStore): void {
  setOwnConfig(control, NOTED, isoUtcNow());
}

/**
 * The time by which things may end, such as a lease or an answer that was paid for. After a jump of the clock nobody knows
 * yet whether it is right, so until then no time has passed.
 */
export function steadyTime(control: Pick<ControlStore, 'db'>): Date {
  return new Date(timeBeforeJump(control) ?? Date.now());
}

/**
 * The time from which on something lasts that begins now, such as a lease. By a clock that may be too early, or by the time
 * before a long sleep, it would be over the moment the clock is known to be right.
 */
export function lastingTime(control: Pick<ControlStore, 'db'>): Date {
  return new Date(Math.max(Date.now(), steadyTime(control).getTime()));
}

/** Whether the clock stands before the time that was noted last, or much more than a day after it. */
export function hasClockJumped(control: Pick<ControlStore, 'db'>): boolean {
  return timeBeforeJump(control) !== null;
}

function timeBeforeJump(control: Pick<ControlStore, 'db'>): number | null {
  const noted = Date.parse(getConfig(control, NOTED) ?? isoUtcNow());
  const passed = Date.now() - noted;
  return passed < -CLOCK_SLACK_MS || passed > LONGEST_PAUSE_MS ? noted : null;
}
