import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import {
  getFirstShownDay,
  getPagesDays,
  getPropertyDays,
  type PropertyDay,
  wereClicked,
} from '#engine/storage/warehouse/property-days.ts';
import { getSearchesOfPages } from '#engine/storage/warehouse/searches-of-pages.ts';
import { shownAddresses } from '#engine/storage/warehouse/shown-addresses.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';
import { remembered } from '#shared/remembered.ts';
import { sumOf } from '#shared/sum.ts';
import { propertyOrigins } from '../sites/own-pages.ts';
import type { SearchProperty } from '../sites/search-property.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import type { ClicksOnDay } from './change-of-clicks.ts';
import type { SearchesOnDay } from './changed-places.ts';
import { otherAddressesOf, redirectedPages } from './redirected-pages.ts';
import { releaseAddresses, type Touched } from './release-addresses.ts';

/** A site's final days since Google first showed it, for judging its releases. A month needed several times is read once. */
export interface SiteDays {
  /** The days by which a release of some pages, or of the whole site, is judged. */
  touchedBy: (release: Touched, startDate: string, endDate: string) => PropertyDay[];
  /** The same days of all the pages that it left alone. None where it was about the whole site. */
  besides: (release: Touched, startDate: string, endDate: string) => ClicksOnDay[];
  /** What the searches brought that lead to its pages. None where it was about the whole site. */
  bySearches: (release: Touched, startDate: string, endDate: string) => SearchesOnDay[];
  /** Whether Google had never shown its pages before it. */
  isOfNewPages: (release: Touched) => boolean;
  /** Whether the whole site is judged by its own pages, as others in its property were clicked too. */
  isApart: (startDate: string, endDate: string) => boolean;
}

/** Of a search that mostly leads to other pages, or did until they were taken down, the few clicks here say nothing. */
const TELLING_SHARE = 0.2;

export function siteDays(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
): SiteDays {
  const { gsc, workspace } = stores;
  const { own, others } = propertyOrigins(stores, site);
  const firstShown = getFirstShownDay(gsc, property, others.length > 0 ? own : undefined) ?? '';
  const isShown = ({ date }: PropertyDay) => date >= firstShown;
  const isSharedIn = remembered(
    (month: string) => others.length > 0 && wereClicked(gsc, property, { besides: own }, ...daysOf(month)),
  );
  const monthsOf = keptUntilChanged(gsc, `months of ${property.sourceId}`, () =>
    remembered((addresses: string) => {
      const [below, alone] = JSON.parse(addresses) as [string[], string[]];
      return remembered((month: string) => getPagesDays(gsc, property, below, ...daysOf(month), alone));
    }),
  );
  const daysAt = (
    below: readonly string[],
    alone: readonly string[],
    startDate: string,
    endDate: string,
  ): PropertyDay[] =>
    monthsBetween(startDate, endDate)
      .flatMap(monthsOf(JSON.stringify([below, alone])))
      .filter((day) => day.date >= startDate && day.date <= endDate && isShown(day));
  const daysOfPage = (page: string, startDate: string, endDate: string) =>
    daysAt([], shownAddresses(gsc, [page])[0]!, startDate, endDate);
  const redirected = redirectedPages(workspace, site);
  const addressesOf = (release: Touched): [string[], string[]] => [
    releaseAddresses(site, release.pages),
    shownAddresses(gsc, otherAddressesOf(site, redirected, release, daysOfPage)).flat(),
  ];
  const isApart: SiteDays['isApart'] = (startDate, endDate) =>
    monthsBetween(startDate, endDate).some(isSharedIn);
  const touchedBy: SiteDays['touchedBy'] = (release, startDate, endDate) => {
    if (releaseNamesPages(release.pages)) return daysAt(...addressesOf(release), startDate, endDate);
    return isApart(startDate, endDate)
      ? daysAt(own, [], startDate, endDate)
      : getPropertyDays(gsc, property, startDate, endDate).filter(isShown);
  };
  return {
    isApart,
    touchedBy,
    isOfNewPages(release) {
      const { pages, releaseDate } = release;
      if (!releaseNamesPages(pages) || firstShown === '' || firstShown >= releaseDate) return false;
      const ofMonth = monthsOf(JSON.stringify(addressesOf(release)));
      // Most were shown in the last month before it, and then no other is read.
      return !monthsBetween(firstShown, releaseDate)
        .reverse()
        .some((month) =>
          ofMonth(month).some(({ date, impressions }) => date < releaseDate && impressions > 0),
        );
    },
    besides(release, startDate, endDate) {
      if (!releaseNamesPages(release.pages)) return [];
      const touched = new Map(
        touchedBy(release, startDate, endDate).map(({ date, clicks }) => [date, clicks]),
      );
      return daysAt(own, [], startDate, endDate).map(({ date, clicks }) => ({
        date,
        clicks: clicks - (touched.get(date) ?? 0),
      }));
    },
    bySearches(release, startDate, endDate) {
      if (!releaseNamesPages(release.pages)) return [];
      const ofSite = isApart(startDate, endDate) ? own : null;
      const period = { startDate, endDate };
      const days = getSearchesOfPages(gsc, property, ...addressesOf(release), period, ofSite);
      const telling = [...Map.groupBy(days, ({ queryId }) => queryId).values()].filter((ofSearch) => {
        const periods = Map.groupBy(ofSearch, ({ date }) => date < release.releaseDate);
        const mostADay = (figure: 'pagesClicks' | 'siteClicks') =>
          Math.max(...periods.values().map((some) => sumOf(some, (day) => day[figure]) / some.length));
        return mostADay('pagesClicks') > TELLING_SHARE * mostADay('siteClicks');
      });
      return [...Map.groupBy(telling.flat(), ({ date }) => date)].map(([date, ofDay]) => ({
        date,
        own: sumOf(ofDay, ({ pagesClicks }) => pagesClicks),
        site: sumOf(ofDay, ({ siteClicks }) => siteClicks),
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
