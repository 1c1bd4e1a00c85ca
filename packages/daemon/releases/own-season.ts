import { isAroundChristmas } from '#shared/around-christmas.ts';
import { addDays } from '#shared/calendar-day.ts';
import {
  type Change,
  type ClicksOnDay,
  changeOf,
  DRIFT,
  type Matched,
  temperedSum,
} from './change-of-clicks.ts';
import { METHOD } from './metric-tests.ts';

const MONTH = 28;

/**
 * What the pages did by themselves at the same time of the year before. Some seasons begin within days, which the weeks
 * compared tell, others over months, which only more days tell from chance: the larger of both counts.
 */
export function ownSeason(periods: Matched, lastYear: readonly ClicksOnDay[]): Change {
  const ofWeeks = seasonWithin(periods.before.length, periods, lastYear);
  const ofMonth = seasonWithin(MONTH, periods, lastYear);
  return Math.abs(ofWeeks.size) > Math.abs(ofMonth.size) ? ofWeeks : ofMonth;
}

/**
 * The season by so many days and as many after them, as far as it was more than chance and the pages lost or won it back
 * since: a page that was new then, or better from then on, has none.
 */
function seasonWithin(
  length: number,
  { before, weeksBefore }: Matched,
  lastYear: readonly ClicksOnDay[],
): Change {
  const known = new Map(lastYear.map((day) => [day.date, day]));
  const pairs = weeksBefore.slice(-length).flatMap(({ date }) => {
    const [earlier, later] = [known.get(date), known.get(addDays(date, length))];
    const isUsual = earlier && later && ![date, later.date].some(isAroundChristmas);
    return isUsual ? [{ earlier, later }] : [];
  });
  const none = { size: 0, variance: 0 };
  if (pairs.length < METHOD.target_window_days) return none;
  const [earlier, later] = [pairs.map((pair) => pair.earlier), pairs.map((pair) => pair.later)];
  const { size, variance } = changeOf({ before: earlier, after: later, weeksBefore: earlier });
  const direction = Math.sign(size);
  const level = (days: readonly ClicksOnDay[]) => Math.log((temperedSum(days) + 0.5) / days.length);
  const returned = direction * (level(later) - level(before)) + DRIFT;
  const season = Math.max(0, Math.min(Math.abs(size), returned));
  if (season ** 2 <= variance) return none;
  const trust = 1 - variance / season ** 2;
  // On average, so many days lie between those compared.
  const part = (before.length + 1) / length;
  return { size: direction * part * trust * season, variance: part ** 2 * trust * variance };
}
