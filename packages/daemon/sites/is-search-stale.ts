import { addDays } from '#shared/calendar-day.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';

/**
 * Google is hardly ever later than this with a day, nor with the first figures of a new property. Of a site that it shows no
 * more, only then is it known that a day had no searches, and later still where it shows nothing of other sites either.
 */
export const LONGEST_DAYS_BEHIND = 10;

/** Whether something keeps new figures from coming in. It can take another day until what Google has is fetched. */
export function isSearchStale(dataThrough: string, now: Date): boolean {
  return dataThrough < addDays(pacificDateOf(now), -(LONGEST_DAYS_BEHIND + 1));
}
