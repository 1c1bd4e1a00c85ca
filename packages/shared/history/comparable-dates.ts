import { addDays } from '../calendar-day.ts';
import { plainDate } from '../plain-date.ts';

/** Which days two periods of one length can end on, so that they don't overlap and have all happened. */

const FIRST_DAY = '0001-01-01';

export function earliestEnd(days: number): string {
  return addDays(FIRST_DAY, 2 * days - 1);
}

export function earliestComparisonEnd(days: number): string {
  return addDays(FIRST_DAY, days - 1);
}

/** What is wrong with a period's last day, in a sentence that says how to mend it. */
export function endProblem(endDate: string, days: number, today: string): string | null {
  if (endDate > today) return 'Choose today or an earlier date.';
  return endDate < earliestEnd(days) ? 'Choose a later date to include both periods.' : null;
}

export function comparisonProblem(compareEndDate: string, endDate: string, days: number): string | null {
  const latest = addDays(endDate, -days);
  if (compareEndDate <= latest && compareEndDate >= earliestComparisonEnd(days)) return null;
  return `End the comparison by ${plainDate(latest)} so the periods do not overlap.`;
}
