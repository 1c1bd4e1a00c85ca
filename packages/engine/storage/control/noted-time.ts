import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { get } from '../query.ts';
import type { ControlStore } from './control-store.ts';
import { deleteConfig, getConfig, getConfigEntry, setConfig, setOwnConfig } from './service-config.ts';

const NOTED = 'clock.noted_at';
const OFF_BY = 'clock.off_by_ms';
/**
 * A service that only the daily run starts notes the time once a day: a quarter of an hour later on some days, and another
 * hour where summer time ends.
 */
export const LONGEST_PAUSE_MS = DAY_MS + 2 * HOUR_MS;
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
  if (getConfig(control, OFF_BY) !== null) deleteConfig(control, OFF_BY);
}

/** Takes back a time that was noted by a clock that was ahead, given one that is not. */
export function correctNotedTime(control: ControlStore, now: Date): void {
  const latest = isoUtcNow(now);
  if ((getConfig(control, NOTED) ?? '') > latest) setOwnConfig(control, NOTED, latest);
}

/** Notes how far the clock is ahead of the right time, or behind it when negative, as somebody has told. */
export function noteClockError(control: ControlStore, milliseconds: number): void {
  setConfig(control, OFF_BY, String(milliseconds));
}

/** The same as it was last noted. Null where nobody has told, or where the clock has been set since. */
export function knownClockError(control: Pick<ControlStore, 'db'>): number | null {
  const noted = getConfigEntry(control, OFF_BY);
  return noted && runsOnFrom(noted.updatedAt) ? Number(noted.value) : null;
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

/** Whether the clock stands before the time that was noted last or much more than a day after it, or is known to be wrong. */
export function hasClockJumped(control: Pick<ControlStore, 'db'>): boolean {
  return timeBeforeJump(control) !== null;
}

function timeBeforeJump(control: Pick<ControlStore, 'db'>): number | null {
  const noted = getConfig(control, NOTED) ?? isoUtcNow();
  return runsOnFrom(noted) && knownClockError(control) === null ? null : Date.parse(noted);
}

function runsOnFrom(time: string): boolean {
  const passed = Date.now() - Date.parse(time);
  return passed >= -CLOCK_SLACK_MS && passed <= LONGEST_PAUSE_MS;
}
