import type { ClickedDay } from '#engine/storage/warehouse/property-days.ts';
import { sumOf } from '#shared/sum.ts';
import { dayNumber } from '#shared/timeline/day-numbers.ts';

/** Some visitors come to an address before its site is there, which are no more than one in so many. */
const EARLY_VISITORS = 1 / 50;
/** Google goes over to a new address within weeks. What the old one loses later is lost. */
export const DAYS_OF_MOVING = 56;
const LEAST_BEFORE = 10;
const LEAST_EXPECTED = 5;

/**
 * Whether one of two addresses took over from the other, as where a site moved: the earlier one then has less than half its
 * clicks from when the later one began. In the first weeks nobody can tell.
 */
export function tookOver(
  one: readonly ClickedDay[],
  other: readonly ClickedDay[],
  dataThrough: string,
): boolean {
  const [earlier, later] = [one, other].sort((a, b) => beginningOf(a) - beginningOf(b)) as [
    readonly ClickedDay[],
    readonly ClickedDay[],
  ];
  if (later.length === 0) return false;
  const [first, moved] = [dayNumber(earlier[0]!.date), beginningOf(later)];
  const end = Math.min(dayNumber(dataThrough) + 1, moved + DAYS_OF_MOVING);
  const clicks = (from: number, to: number) =>
    sumOf(earlier, (day) => (dayNumber(day.date) >= from && dayNumber(day.date) < to ? day.clicks : 0));
  const before = clicks(first, moved);
  const expected = (before / (moved - first)) * (end - moved);
  return before >= LEAST_BEFORE && expected >= LEAST_EXPECTED && clicks(moved, end) < expected / 2;
}

function beginningOf(days: readonly ClickedDay[]): number {
  let left = EARLY_VISITORS * sumOf(days, ({ clicks }) => clicks);
  const first = days.find(({ clicks }) => {
    left -= clicks;
    return left < 0;
  });
  return first ? dayNumber(first.date) : Number.POSITIVE_INFINITY;
}
