/**
 * Whether two counts differ by no more than chance alone brings. Two equal periods differ by the root of both counts
 * together; one time in twenty by twice as much, and the worst of many pages by three times.
 */
export function isByChance(before: number, after: number, roots: number): boolean {
  return Math.abs(after - before) <= roots * Math.sqrt(before + after);
}

/** For a page that was picked because it lost most. */
export const ROOTS_OF_THE_WORST = 3;
/** For a figure that is always looked at. */
export const ROOTS_OF_ONE = 2;
