import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import {
  getPropertyDays,
  type PropertyDay,
  type PropertyScope,
} from '#engine/storage/warehouse/property-days.ts';
import type { Period } from '#shared/history/periods.ts';
import type { SearchPeriod } from '#shared/search/search-changes.ts';
import { sumOf } from '#shared/sum.ts';

/** A property's figures over some days. There are totals only when every day is final: nobody knows them before. */
export function searchPeriod(
  gsc: GscStore,
  property: PropertyScope,
  period: Period & { days: number },
): SearchPeriod {
  const { startDate, endDate, days } = period;
  const known = getPropertyDays(gsc, property, startDate, endDate);
  const totals =
    known.length === days ? searchTotals(known) : { clicks: null, impressions: null, position: null };
  return { startDate, endDate, knownDays: known.length, ...totals };
}

/** The average position counts each appearance once; without any there is none. */
export function searchTotals(days: readonly PropertyDay[]) {
  const impressions = sumOf(days, (day) => day.impressions);
  const weighted = sumOf(days, (day) => day.position * day.impressions);
  return {
    clicks: sumOf(days, (day) => day.clicks),
    impressions,
    position: impressions > 0 ? weighted / impressions : null,
  };
}
