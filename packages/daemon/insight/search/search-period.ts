import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getPropertyDays, type PropertyScope } from '#engine/storage/warehouse/property-days.ts';
import type { Period } from '#shared/history/periods.ts';
import type { SearchPeriod } from '#shared/search/search-changes.ts';
import { searchTotals } from '#shared/search/search-totals.ts';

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
