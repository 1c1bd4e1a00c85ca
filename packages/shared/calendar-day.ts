import { DAY_MS } from './durations.ts';
import { dayParts } from './plain-date.ts';
import { dateOfDayNumber, dayNumber } from './timeline/day-numbers.ts';

/** Days on the calendar, as YYYY-MM-DD. They are counted in UTC, so no clock change skips or repeats one. */

/** The shape alone: "2026-02-31" has it too. */
export const ISO_DATE = /^(\d{4})-(\d{2})-(\d{2})$/;

/** Whether a value names a day that there is: the 30th of February is none. */
export function isIsoDate(value: unknown): boolean {
  if (typeof value !== 'string' || !ISO_DATE.test(value)) return false;
  const time = Date.parse(value);
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(value);
}

/** The day that an instant falls on in a time zone. */
export function dayIn(timeZone: string, instant: Date): string {
  const { y, m, d } = dayParts(instant.toISOString(), timeZone)!;
  return `${y}-${String(m).padStart(2, '0')}-${String(d).padStart(2, '0')}`;
}

/** A year back in whole weeks, so that each day is compared with the same weekday. */
export const YEAR_OF_WEEKS = 364;

/** How many days ago the same date was, a year before. */
export function daysSinceLastYears(day: string): number {
  const lastYears = new Date(day);
  lastYears.setUTCFullYear(lastYears.getUTCFullYear() - 1);
  return (Date.parse(day) - lastYears.getTime()) / DAY_MS;
}

export function addDays(day: string, count: number): string {
  return dateOfDayNumber(dayNumber(day) + count);
}

/** Every day from the first to the last, both included. */
export function datesBetween(first: string, last: string): string[] {
  // Counted beforehand, since days outside the years 0 to 9999 are written differently and would never reach the last.
  const start = dayNumber(first);
  const count = dayNumber(last) - start + 1;
  return Array.from({ length: Math.max(0, count) }, (_, at) => dateOfDayNumber(start + at));
}
