import { sum, sumOf } from '#shared/sum.ts';
import { weekdayIndex } from '#shared/timeline/day-numbers.ts';
import { stretchesOf } from './stretches-of.ts';

export interface DayCount {
  date: string;
  count: number;
}

/** How many times as much some days vary as counts of independent events would; 1 at least. */
export interface Dispersion {
  factor: number;
  /** For a test that takes it as certain, though few days tell it only roughly. */
  cautiousFactor: number;
  /** How many days are left to tell it, once those are used up that tell what is usual. */
  freedom: number;
}

/** A page that people find only after two months has few days and many in one period, but not in one month. */
const MONTH = 28;

/**
 * How much the days of two periods scatter, beyond what the weekdays and the months of each period explain. The periods may
 * differ in length.
 */
export function dispersion(before: readonly DayCount[], after: readonly DayCount[]): Dispersion {
  const months = [before, after].flatMap((period) => stretchesOf(period, MONTH));
  const days = months.flatMap((period) => {
    const mean = sumOf(period, ({ count }) => count) / period.length;
    return period.map(({ date, count }) => ({ weekday: weekdayIndex(date), count, mean }));
  });
  const weekdays = Map.groupBy(days, ({ weekday }) => weekday);
  const freedom = days.length - weekdays.size - months.length + 1;
  if (freedom < 1) return { factor: 1, cautiousFactor: 1, freedom: 1 };
  const squares = [...weekdays.values()].flatMap((alike) => {
    const share = sumOf(alike, ({ count }) => count) / sumOf(alike, ({ mean }) => mean);
    return alike
      .map(({ count, mean }) => ({ count, expected: mean * share }))
      .map(({ count, expected }) => (expected > 0 ? (count - expected) ** 2 / expected : 0));
  });
  const factor = sum(squares) / freedom;
  return {
    factor: Math.max(1, factor),
    // Simulated weeks without any change passed a test at 5% in 9 of 100 cases, and with this allowance in fewer than 5.
    cautiousFactor: Math.max(1, factor * Math.exp(2.42 / freedom)),
    freedom,
  };
}
