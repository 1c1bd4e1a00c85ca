import { getPropertyDays } from '#engine/storage/warehouse/property-days.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { searchPropertyOf } from '../sites/search-property.ts';
import type { TaskStores } from '../store-work/store-tasks.ts';

/** How far back to look for a day that enough sites have. */
export const MOST_DAYS_BACK = 35;

interface Days {
  has(date: string): boolean;
}

/**
 * The newest day that half of the linked sites have. It is the last one for all, so that their figures can be compared
 * and added up.
 */
export function commonSearchDay(
  sites: readonly Pick<SiteRow, 'gsc_property'>[],
  collected: readonly Days[],
  newest: string,
): string | null {
  const linked = sites.filter((site) => site.gsc_property?.trim()).length;
  const dates = datesBetween(addDays(newest, -MOST_DAYS_BACK), newest);
  return dates.findLast((date) => 2 * collected.filter((days) => days.has(date)).length >= linked) ?? null;
}

/** The same day, for whoever has not read the figures. Null while no site has any. */
export function readCommonSearchDay({ gsc, workspace }: TaskStores): string | null {
  const sites = listSites(workspace);
  const properties = sites.flatMap((site) => searchPropertyOf(gsc, site) ?? []);
  const newest = properties
    .flatMap(({ dataThrough }) => dataThrough ?? [])
    .sort()
    .at(-1);
  if (newest === undefined) return null;
  const collected = properties.map((property) => {
    const days = getPropertyDays(gsc, property, addDays(newest, -MOST_DAYS_BACK), newest);
    return new Set(days.map(({ date }) => date));
  });
  return commonSearchDay(sites, collected, newest) ?? newest;
}
