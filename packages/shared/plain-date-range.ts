import { dayParts, type PlainDateOptions, plainDate } from './plain-date.ts';

/** Two days as one range, nothing written twice: "1 to 14 Nov 2026". A single day reads as a date. */
export function plainDateRange(
  start: string | null | undefined,
  end: string | null | undefined,
  options: PlainDateOptions = {},
): string | null {
  const { timeZone } = options;
  const from = start ? dayParts(start, timeZone) : null;
  const to = end ? dayParts(end, timeZone) : null;
  if (!from || !to) return null;
  const sameYear = from.y === to.y;
  const sameMonth = sameYear && from.m === to.m;
  if (sameMonth && from.d === to.d) return plainDate(end, options);
  const first = sameMonth ? from.d : plainDate(start, { timeZone, year: !sameYear });
  return `${first} to ${plainDate(end, { timeZone })}`;
}
