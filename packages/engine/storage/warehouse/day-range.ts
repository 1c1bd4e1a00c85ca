import type { Optional } from '#shared/optional.ts';

/** The first and last day of a range, both included. One left out or empty leaves that side open. */
export type DayBounds = Optional<{ startDate: string; endDate: string }>;

/** Bounds for `date BETWEEN :startDate AND :endDate`, which SQLite reads as one range of the key. */
export function dayRange({ startDate, endDate }: DayBounds): { startDate: string; endDate: string } {
  return { startDate: startDate || '0000-00-00', endDate: endDate || '9999-99-99' };
}
