import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import type { PropertyScope } from '#engine/storage/warehouse/property-days.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import type { Period, TwoPeriods } from '#shared/history/periods.ts';
import { isLoweredByChristmas, type Season, seasonOf, yearBefore } from '../usual-change.ts';
import { searchPeriod } from './search-period.ts';

/** What the time of the year can have cost a whole property between two periods, by the year before. */
export function searchSeason(gsc: GscStore, property: PropertyScope, periods: TwoPeriods): Season {
  const { previous, current } = yearBefore(periods);
  const clicks = { previous: clicksOf(gsc, property, previous), current: clicksOf(gsc, property, current) };
  return { ...seasonOf(clicks, periods), isChristmas: isLoweredByChristmas(periods) };
}

/** Null unless every day is known. */
export function clicksOf(gsc: GscStore, property: PropertyScope, period: Period): number | null {
  const { knownDays, clicks } = searchPeriod(gsc, property, period);
  return knownDays === datesBetween(period.startDate, period.endDate).length ? clicks : null;
}
