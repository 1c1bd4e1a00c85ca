const QUARTERS = [0, 0.25, 0.5, 0.75, 1];

/** The days of a period that its axis names, by their places. */
export function quarterDays(days: number): number[] {
  const ends = days < 7 ? [0, 1] : QUARTERS;
  // A half goes up.
  return ends.map((share) => Math.floor(share * (days - 1) + 0.5));
}
