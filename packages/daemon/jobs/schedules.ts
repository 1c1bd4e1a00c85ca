import { MINUTE_MS } from '#shared/durations.ts';

/** How often the service looks for what is due. */
export const PASS_INTERVAL_MS = 5 * MINUTE_MS;

export function everyMinutes(minutes: number) {
  return (lastDone: Date | null): boolean => {
    if (!lastDone) return true;
    // Passes don't come to the second: one that comes a little early must not leave the work to the next.
    const enough = minutes * MINUTE_MS - PASS_INTERVAL_MS / 2;
    // A last time in the future is that of a clock that has been set right since.
    return Math.abs(Date.now() - lastDone.getTime()) >= enough;
  };
}

/** Once a day, from the given time on this computer's clock. */
export function dailyFrom(hour: number, minute = 0) {
  return (lastDone: Date | null): boolean => {
    if (!lastDone) return true;
    const now = new Date();
    const latest = new Date(now);
    latest.setHours(hour, minute, 0, 0);
    if (latest > now) latest.setDate(latest.getDate() - 1);
    return lastDone < latest || lastDone > now;
  };
}
