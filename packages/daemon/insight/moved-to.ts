import { getPagesDays, getShownDays } from '#engine/storage/warehouse/property-days.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { isAroundChristmas } from '#shared/around-christmas.ts';
import { addDays, datesBetween, YEAR_OF_WEEKS } from '#shared/calendar-day.ts';
import { bareHost } from '#shared/google-properties.ts';
import { type Period, periodEnding } from '#shared/history/periods.ts';
import { sumOf } from '#shared/sum.ts';
import { LEFT_AT_CHRISTMAS } from '../alerts/detectors/find-drops.ts';
import { propertyOrigins } from '../sites/own-pages.ts';
import { type SearchProperty, searchPropertyOf } from '../sites/search-property.ts';
import { uncountedAddress, wasCountedLately } from '../sites/uncounted-address.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { yearBefore } from './usual-change.ts';

type Stores = Pick<TaskStores, 'gsc' | 'workspace'>;

/**
 * Where a site has moved to, if its property misses the visits there, by its last known day or an earlier one. The home
 * page also leads elsewhere where a site was hacked or belongs to a network, and its visits are counted all the same.
 */
export function movedTo(stores: Stores, site: SiteRow, by?: string): string | null {
  const property = searchPropertyOf(stores.gsc, site);
  if (!property?.dataThrough) return null;
  const address = uncountedAddress(stores.workspace, site);
  return address !== null && areVisitsMissing(stores, site, property, by ?? property.dataThrough)
    ? address
    : null;
}

/**
 * Whether the visits up to some day lack those at a site's present address. A property that differs from it only by "www." or
 * https has a few strays all year, so that no week tells. It had all of them only until the site changed to that address.
 */
export function areVisitsApart(stores: Stores, site: SiteRow, by: string): boolean {
  const address = uncountedAddress(stores.workspace, site);
  const isSpelling = address !== null && bareHost(address) === bareHost(site.gsc_property!);
  return isSpelling ? !wasCountedLately(stores.workspace, site) : movedTo(stores, site, by) !== null;
}

/**
 * Whether the last known week had at most half of the year's average, and of the same week a year before: a ski lodge is
 * hardly looked for in summer.
 */
function areVisitsMissing(stores: Stores, site: SiteRow, property: SearchProperty, by: string): boolean {
  const since = addDays(by, -YEAR_OF_WEEKS - 7);
  // Others in its property can go on as before.
  const { own, others } = propertyOrigins(stores, site);
  const days =
    others.length > 0
      ? getPagesDays(stores.gsc, property, own, since, by)
      : getShownDays(stores.gsc, property, since, by);
  const average = ({ startDate, endDate }: Period) => {
    const known = days.filter(({ date }) => date >= startDate && date <= endDate);
    return known.length > 0 ? sumOf(known, ({ clicks }) => clicks) / known.length : null;
  };
  const ofYear = average({ startDate: since, endDate: by });
  if (ofYear === null) return false;
  const week = periodEnding(days.at(-1)!.date, 7);
  const isChristmas = datesBetween(week.startDate, week.endDate).some(isAroundChristmas);
  const yearAgo = average(yearBefore({ previous: week, current: week }).current);
  const usual = Math.min(ofYear, yearAgo ?? (isChristmas ? LEFT_AT_CHRISTMAS : 1) * ofYear);
  return average(week)! <= usual / 2;
}
