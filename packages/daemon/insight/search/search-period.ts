import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getShownDays, type PropertyScope } from '#engine/storage/warehouse/property-days.ts';
import type { Period } from '#shared/history/periods.ts';
import type { SearchPeriod } from '#shared/search/search-changes.ts';
import { searchTotals } from '#shared/search/search-totals.ts';

/** A property's figures over some days: sums of those that are final, with their number. Null while there is none. */
export function searchPeriod(
  gsc: GscStore,
  property: PropertyScope,
  { startDate, endDate }: Period,
): SearchPeriod {
  const known = getShownDays(gsc, property, startDate, endDate);
  const totals = known.length > 0 ? searchTotals(known) : { clicks: null, impressions: null, position: null };
  return { startDate, endDate, knownDays: known.length, ...totals };
}
