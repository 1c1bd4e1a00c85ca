import { isAroundChristmas } from '#shared/around-christmas.ts';
import { addDays, datesBetween, daysSinceLastYears, YEAR_OF_WEEKS } from '#shared/calendar-day.ts';
import type { Period, TwoPeriods } from '#shared/history/periods.ts';

/** How often something was counted in two periods of one length. */
export interface Counts {
  previous: number;
  current: number;
}

/** What the time of the year does to a figure. */
export interface Season {
  /** The same figure in the same weeks a year before; null where not every day of them is known. */
  yearBefore: Counts | null;
  isChristmas: boolean;
}

/** Businesses that close over Christmas keep a quarter of their figures. Less than this is no season. */
const LEAST_LEFT_AT_CHRISTMAS = 1 / 8;

/**
 * Two counts of the same differ by the root of both together. By twice as much they differ one time in twenty, which most
 * owners would read of, as they look each week and at many pages. By so much they hardly ever do.
 */
const ROOTS = 3.5;
/** The share by which counts differ besides, as with the weather. It makes most of the difference to a large site. */
const DRIFT = 0.08;

/**
 * Whether a change is no larger than chance alone brings. The previous count can be the mean of several periods, as many
 * as `times`, and is more certain then.
 */
export function isByChance({ previous, current }: Counts, times = 1): boolean {
  const variance = previous / times + current + DRIFT ** 2 * (previous ** 2 + current ** 2);
  return Math.abs(current - previous) <= ROOTS * Math.sqrt(variance);
}

/** Whether a change is no larger than chance and the season bring. */
export function isUsual(counts: Counts, season: Season): boolean {
  const { previous, current } = counts;
  const expected = previous * timesBySeason(counts, season);
  const isWithinSeason = (current - previous) * (current - expected) <= 0;
  return isWithinSeason || isByChance(counts) || isByChance({ previous: expected, current });
}

/**
 * How many times as much the season makes of a figure. Around Christmas everybody's fall by half and rise again, so that
 * only the loss of nearly everything says something before the site has been through them once.
 */
export function timesBySeason({ previous, current }: Counts, { yearBefore, isChristmas }: Season): number {
  // No season can be told by hardly any clicks: of a site that has grown since, two became one.
  if (yearBefore && 4 * (yearBefore.previous + yearBefore.current) >= previous + current) {
    // One more in each, since no share can be told of none.
    return (yearBefore.current + 1) / (yearBefore.previous + 1);
  }
  if (!isChristmas) return 1;
  return current < previous ? LEAST_LEFT_AT_CHRISTMAS : 1 / LEAST_LEFT_AT_CHRISTMAS;
}

/** The same weeks a year before, or the same dates where people stop for Christmas, which they do by its date. */
export function yearBefore({ previous, current }: TwoPeriods): TwoPeriods {
  const earlier = ({ startDate, endDate }: Period, daysBack: number) => ({
    startDate: addDays(startDate, -daysBack),
    endDate: addDays(endDate, -daysBack),
  });
  const daysBack = daysOfYearBefore(current);
  return {
    // At least as many as for the later period, which it would overlap otherwise.
    previous: earlier(previous, Math.max(daysOfYearBefore(previous), daysBack)),
    current: earlier(current, daysBack),
  };
}

/** Later in January dates tell less than weekdays again. */
function daysOfYearBefore({ endDate }: Period): number {
  const day = endDate.slice(5);
  if (day > '01-03' && day < '12-20') return YEAR_OF_WEEKS;
  return daysSinceLastYears(endDate);
}

/** The season of two periods, by what was counted a year before where that is known. */
export function seasonOf(
  { previous, current }: { [Key in keyof Counts]: number | null },
  periods: TwoPeriods,
): Season {
  return {
    yearBefore: previous === null || current === null ? null : { previous, current },
    isChristmas: [periods.previous, periods.current].some((period) => holidaysIn(period) > 0),
  };
}

/** Whether the later period has so many more days around Christmas that a loss can come of them. */
export function isLoweredByChristmas({ previous, current }: TwoPeriods): boolean {
  const days = datesBetween(current.startDate, current.endDate).length;
  return holidaysIn(current) - holidaysIn(previous) > days / 4;
}

function holidaysIn({ startDate, endDate }: Period): number {
  return datesBetween(startDate, endDate).filter(isAroundChristmas).length;
}
