import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';

/** The stored instant at which something kept for so many days ends. Nothing is kept for less than a day. */
export function expiryAfter(from: Date, days: number): string {
  return isoUtcNow(new Date(from.getTime() + Math.max(1, days) * DAY_MS));
}
