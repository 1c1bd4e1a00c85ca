import { DAY_MS, HOUR_MS } from '#shared/durations.ts';

/** How long to leave a source in peace that has brought nothing new since then: the longer it was, the longer. */
export function pauseAfter(quietSince: string): number {
  // A time in the future is that of a clock that has been set right since.
  const quietMs = Math.abs(Date.now() - Date.parse(quietSince));
  return Math.min(Math.max(quietMs / 8, HOUR_MS), DAY_MS);
}
