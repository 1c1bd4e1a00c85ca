import { getLatestFinalDate } from '#engine/storage/warehouse/coverage.ts';
import { getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import type { Stored } from '../../service-context.ts';
import { searchScope } from '../../sites/search-scope.ts';

/** Google finishes a day two to three days later, and from then on every look may find it. */
const SOONEST_DAYS = 2;

/** Whether Google may have finished a day that isn't collected yet. */
export function searchesAreDue({ stores }: Stored, site: SiteRow): boolean {
  const { gsc } = stores;
  const property = site.gsc_property?.trim();
  if (!property) return false;
  if (getCurrentSource(gsc, site.site_uid)?.property !== property) return true;
  const latest = getLatestFinalDate(gsc, site.site_uid, searchScope(site));
  return latest === null || latest < addDays(pacificDateOf(new Date()), -SOONEST_DAYS);
}
