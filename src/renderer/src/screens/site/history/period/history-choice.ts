import { earliestComparisonEnd } from '#shared/history/comparable-dates.ts';
import { offsetDay } from '#shared/history/history-metrics.ts';
import { type HistoryLength, historyLengthSchema, type SiteHistory } from '#shared/history/site-history.ts';

/** Which days are compared. What is left out is for the service to say: the latest days, and those just before. */
export interface HistoryChoice {
  days: HistoryLength;
  endDate?: string;
  compareEndDate?: string;
}

type Dated = Pick<SiteHistory, 'days' | 'today' | 'previous' | 'current'>;

export const spans: readonly HistoryLength[] = [...historyLengthSchema.values].sort((a, b) => a - b);

export function historyChoice(
  days: HistoryLength,
  endDate?: string | null,
  compareEndDate?: string | null,
): HistoryChoice {
  return { days, ...(endDate && { endDate }), ...(compareEndDate && { compareEndDate }) };
}

/** A comparison set by hand stays as long as it doesn't overlap. */
export function withLength({ endDate, compareEndDate }: HistoryChoice, days: HistoryLength): HistoryChoice {
  const isApart = endDate && compareEndDate && compareEndDate <= offsetDay(endDate, -days);
  return historyChoice(days, endDate, isApart ? compareEndDate : null);
}

/** Both periods, as many days earlier or later as one has. */
export function turned(choice: HistoryChoice, { days, current }: Dated, by: -1 | 1): HistoryChoice {
  const { compareEndDate } = choice;
  return historyChoice(
    choice.days,
    offsetDay(current.endDate, by * days),
    compareEndDate && offsetDay(compareEndDate, by * days),
  );
}

export function canTurn({ days, today, previous, current }: Dated, by: -1 | 1): boolean {
  if (by === 1) return offsetDay(current.endDate, days) <= today;
  return offsetDay(previous.endDate, -days) >= earliestComparisonEnd(days);
}

/** One day of the period beside its counterpart; null for a day that has none. */
export function oneDay({ days, previous, current }: Dated, date: string): HistoryChoice | null {
  const at = current.daily.findIndex((day) => day.date === date);
  const counterpart = previous.daily[at];
  return days === 1 || !counterpart ? null : historyChoice(1, date, counterpart.date);
}
