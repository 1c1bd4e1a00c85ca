import { DAY_MS } from '../durations.ts';
import { MONTHS } from '../plain-date.ts';

/** Calendar days as numbers, counted from 1 January 1970, so that a chart can place them. */

export function dayNumber(day: string): number {
  return Math.round(Date.parse(day) / DAY_MS);
}

export function dateOfDayNumber(number: number): string {
  return new Date(number * DAY_MS).toISOString().slice(0, 10);
}

/** From 0 for Monday to 6 for Sunday. */
export function weekdayIndex(day: string): number {
  // 1 January 1970 was a Thursday. The second remainder is for the days before it.
  return (((dayNumber(day) + 3) % 7) + 7) % 7;
}

/** A day in words, "22 Nov 2026", exactly as written: no time zone shifts it. */
export function formatDay(day: string): string {
  const [year, month = '', date] = day.split('-');
  return `${Number(date)} ${MONTHS[Number(month) - 1] ?? month} ${year}`;
}
