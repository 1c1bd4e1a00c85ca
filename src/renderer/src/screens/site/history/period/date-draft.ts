import { isIsoDate } from '#shared/calendar-day.ts';
import { comparisonProblem, endProblem } from '#shared/history/comparable-dates.ts';
import { offsetDay, windowLabel } from '#shared/history/history-metrics.ts';
import { periodEnding } from '#shared/history/periods.ts';

/** Dates as they are being chosen. A field that isn't whole yet is empty. */
export interface DateDraft {
  endDate: string;
  /** Null compares with the days just before. */
  compareEndDate: string | null;
}

/** Why the dates can't be used yet. */
export function draftProblem(
  { endDate, compareEndDate }: DateDraft,
  days: number,
  today: string,
): string | null {
  if (!isIsoDate(endDate)) return 'Choose an end date.';
  const problem = endProblem(endDate, days, today);
  if (problem || compareEndDate === null) return problem;
  return isIsoDate(compareEndDate)
    ? comparisonProblem(compareEndDate, endDate, days)
    : 'Choose a comparison date.';
}

/** The days that a draft without a problem compares. */
export function draftInWords({ endDate, compareEndDate }: DateDraft, days: number): string {
  const compared = compareEndDate ?? offsetDay(endDate, -days);
  return `${windowLabel(periodEnding(endDate, days))} compared with ${windowLabel(periodEnding(compared, days))}`;
}
