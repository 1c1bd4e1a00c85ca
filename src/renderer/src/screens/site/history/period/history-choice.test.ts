/*
 * Checks the moves from one choice of dates to the next, against small reports built from real
 * calendar days.
 */
import { expect, test } from 'vitest';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { periodsEnding } from '#shared/history/periods.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import { canTurn, type HistoryChoice, oneDay, turned, withLength } from './history-choice.ts';

const TODAY = '2026-12-08';

/**
 * A comparison date ends a period of the same length; without one the days just before are used.
 */
function report(days: 1 | 7 | 28, endDate: string, compareEndDate?: string): SiteHistory {
  const { previous, current } = periodsEnding(endDate, days);
  const compared = compareEndDate ? periodsEnding(compareEndDate, days).current : previous;
  const withDays = (period: { startDate: string; endDate: string }) => ({
    ...period,
    daily: datesBetween(period.startDate, period.endDate).map((date) => ({ date })),
  });
  // Holds just the fields that these functions read, so the cast stands in for the rest of the
  // report.
  return { days, today: TODAY, previous: withDays(compared), current: withDays(current) } as never;
}

// Ten days before today is 28 Nov. Seven days need a comparison that ends by 1 Dec, so it stays;
// fourteen need 24 Nov, so it is dropped.
test.each<[HistoryChoice, 7 | 14 | 28, HistoryChoice]>([
  [{ days: 28 }, 7, { days: 7 }],
  [{ days: 7, endDate: TODAY }, 28, { days: 28, endDate: TODAY }],
  [
    { days: 1, endDate: TODAY, compareEndDate: addDays(TODAY, -10) },
    7,
    { days: 7, endDate: TODAY, compareEndDate: addDays(TODAY, -10) },
  ],
  [{ days: 1, endDate: TODAY, compareEndDate: addDays(TODAY, -10) }, 14, { days: 14, endDate: TODAY }],
])('%j over %i days becomes %j', (choice, days, changed) => {
  expect(withLength(choice, days)).toEqual(changed);
});

test('both periods move together, up to today and down to the first year', () => {
  const late = report(7, '2026-12-01', '2026-11-20');
  const choice = { days: 7, endDate: '2026-12-01', compareEndDate: '2026-11-20' } as const;
  expect(turned(choice, late, 1)).toEqual({ days: 7, endDate: TODAY, compareEndDate: '2026-11-27' });
  // The choice has no dates, so the end is counted from the report: 1 Dec less 7 days.
  expect(turned({ days: 7 }, late, -1)).toEqual({ days: 7, endDate: '2026-11-24' });
  expect(canTurn(late, 1)).toBe(true);
  expect(canTurn(report(7, '2026-12-02'), 1)).toBe(false);
  // The comparison ends on 14 Jan and would move to 7 Jan, the first day that has seven days up to
  // it.
  expect(canTurn(report(7, '0001-01-21'), -1)).toBe(true);
  expect(canTurn(report(7, '0001-01-20'), -1)).toBe(false);
});

test('a day is compared with the one at its place in the other period', () => {
  const month = report(28, TODAY, '2026-10-31');
  // 15 Nov is the fifth day from 11 Nov, and 8 Oct the fifth from 4 Oct.
  expect(oneDay(month, '2026-11-15')).toEqual({
    days: 1,
    endDate: '2026-11-15',
    compareEndDate: '2026-10-08',
  });
  // The period starts a day later, so this date has no place in it.
  expect(oneDay(month, '2026-11-10')).toBeNull();
  expect(oneDay(report(1, TODAY), TODAY)).toBeNull();
});
