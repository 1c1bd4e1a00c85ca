/** An amount or count as it is stored: a whole number, halves up, never below 0. */
export function wholeAmount(value: number): number {
  return Math.max(Math.round(value), 0);
}

/** The same, and null where nobody knows it. */
export function wholeAmountOrNull(value: number | null | undefined): number | null {
  return value === null || value === undefined ? null : wholeAmount(value);
}
