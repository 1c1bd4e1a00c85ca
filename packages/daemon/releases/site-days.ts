import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import {
  getFirstShownDay,
  getPagesDays,
  getPropertyDays,
  type PropertyDay,
  wereClicked,
} from '#engine/storage/warehouse/property-days.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';
import { remembered } from '#shared/remembered.ts';
import { propertyOrigins } from '../sites/own-pages.ts';
import type { SearchProperty } from '../sites/search-property.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import type { ClicksOnDay } from './change-without-release.ts';
import { releaseAddresses } from './release-addresses.ts';

/** A site's final days since Google first showed it, for judging its releases. A month needed several times is read once. */
export interface SiteDays {
  /** The days by which a release of some pages, or of the whole site, is judged. */
  touchedBy: (pages: readonly string[], startDate: string, endDate: string) => PropertyDay[];
  /** The same days of all the pages that it left alone. None where it was about the whole site. */
  besides: (pages: readonly string[], startDate: string, endDate: string) => ClicksOnDay[];
  /** Whether the whole site is judged by its own pages, as others in its property were clicked too. */
  isApart: (startDate: string, endDate: string) => boolean;
}

export function siteDays(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
): SiteDays {
  const { gsc } = stores;
  const { own, others } = propertyOrigins(stores, site);
  const firstShown = getFirstShownDay(gsc, property, others.length > 0 ? own : undefined) ?? '';
  const isShown = ({ date }: PropertyDay) => date >= firstShown;
  const isSharedIn = remembered((month: string) =>
    wereClicked(gsc, property, { besides: own }, ...daysOf(month)),
  );
  const monthsOf = keptUntilChanged(gsc, `months of ${property.sourceId}`, () =>
    remembered((addresses: string) =>
      remembered((month: string) =>
        getPagesDays(gsc, property, JSON.parse(addresses) as string[], ...daysOf(month)),
      ),
    ),
  );
  const daysAt = (addresses: readonly string[], startDate: string, endDate: string) =>
    monthsBetween(startDate, endDate)
      .flatMap(monthsOf(JSON.stringify(addresses)))
      .filter((day) => day.date >= startDate && day.date <= endDate && isShown(day));
  const isApart: SiteDays['isApart'] = (startDate, endDate) =>
    monthsBetween(startDate, endDate).some(isSharedIn);
  const touchedBy: SiteDays['touchedBy'] = (pages, startDate, endDate) => {
    if (releaseNamesPages(pages)) return daysAt(releaseAddresses(site, pages), startDate, endDate);
    return isApart(startDate, endDate)
      ? daysAt(own, startDate, endDate)
      : getPropertyDays(gsc, property, startDate, endDate).filter(isShown);
  };
  return {
    isApart,
    touchedBy,
    besides(pages, startDate, endDate) {
      if (!releaseNamesPages(pages)) return [];
      const touched = new Map(touchedBy(pages, startDate, endDate).map(({ date, clicks }) => [date, clicks]));
      return daysAt(own, startDate, endDate).map(({ date, clicks }) => ({
        date,
        clicks: clicks - (touched.get(date) ?? 0),
      }));
    },
  };
}

function monthsBetween(startDate: string, endDate: string): string[] {
  return [...new Set(datesBetween(startDate, endDate).map((date) => date.slice(0, 7)))];
}

function daysOf(month: string): [string, string] {
  return [`${month}-01`, `${month}-31`];
}
