import { addDays } from '#shared/calendar-day.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';

/** Google finishes a day two to three days later. Beyond this, something keeps the figures from coming in. */
const MOST_DAYS_BEHIND = 7;

export function isSearchStale(dataThrough: string, now: Date): boolean {
  return dataThrough < addDays(pacificDateOf(now), -MOST_DAYS_BEHIND);
}
