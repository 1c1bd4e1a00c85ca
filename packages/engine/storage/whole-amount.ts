/** An amount or count as it is stored: a whole number, halves up, never below 0. */
export function wholeAmount(value: number): number {
  return Math.max(Math.round(value), 0);
}
