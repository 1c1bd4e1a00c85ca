import { getPropertyDays } from '#engine/storage/warehouse/property-days.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { searchPropertyOf } from '../sites/search-property.ts';
import type { TaskStores } from '../store-work/task-stores.ts';

/** How far back to look for a day that enough sites have. */
export const MOST_DAYS_BACK = 35;

interface Days {
  has(date: string): boolean;
}

/**
 * The newest day that half of the sites with recent figures have. It is the last one for all, so that their figures can
 * be compared and added up.
 */
export function commonSearchDay(collected: readonly Days[], newest: string): string {
  const dates = datesBetween(addDays(newest, -MOST_DAYS_BACK), newest);
  const recent = collected.filter((days) => dates.some((date) => days.has(date)));
  const isCommon = (date: string) => 2 * recent.filter((days) => days.has(date)).length >= recent.length;
  return dates.findLast(isCommon) ?? newest;
}

/** The same day, for whoever has not read the figures. Null while no site has any. */
export function readCommonSearchDay({ gsc, workspace }: TaskStores): string | null {
  const properties = listSites(workspace).flatMap((site) => searchPropertyOf(gsc, site) ?? []);
  const newest = properties
    .flatMap(({ dataThrough }) => dataThrough ?? [])
    .sort()
    .at(-1);
  if (newest === undefined) return null;
  const collected = properties.map((property) => {
    const days = getPropertyDays(gsc, property, addDays(newest, -MOST_DAYS_BACK), newest);
    return new Set(days.map(({ date }) => date));
  });
  return commonSearchDay(collected, newest);
}
