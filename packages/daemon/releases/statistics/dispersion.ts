import { sum, sumOf } from '#shared/sum.ts';
import { weekdayIndex } from '#shared/timeline/day-numbers.ts';

export interface DayCount {
  date: string;
  count: number;
}

/**
 * How many times as much the days of two periods vary as counts of independent events would; 1 at least. What the
 * weekdays and the periods themselves explain is left out.
 */
export function dispersion(before: readonly DayCount[], after: readonly DayCount[]): number {
  const days = [before, after].flatMap((period) => {
    const mean = sumOf(period, ({ count }) => count) / period.length;
    return period.map(({ date, count }) => ({ weekday: weekdayIndex(date), count, mean }));
  });
  const weekdays = Map.groupBy(days, ({ weekday }) => weekday);
  const freedom = days.length - weekdays.size - 1;
  if (freedom < 1) return 1;
  const squares = [...weekdays.values()].flatMap((alike) => {
    const share = sumOf(alike, ({ count }) => count) / sumOf(alike, ({ mean }) => mean);
    return alike
      .map(({ count, mean }) => ({ count, expected: mean * share }))
      .map(({ count, expected }) => (expected > 0 ? (count - expected) ** 2 / expected : 0));
  });
  // Few days leave the answer itself uncertain. Simulated weeks without any change passed a test at 5% in 9 of 100 cases,
  // and with this factor in fewer than 5.
  return Math.max(1, (sum(squares) / freedom) * Math.exp(2.42 / freedom));
}
