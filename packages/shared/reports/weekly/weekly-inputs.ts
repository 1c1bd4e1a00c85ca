import type { OrganicTraffic } from '../../briefing/organic-traffic.ts';
import { addDays, isIsoDate } from '../../calendar-day.ts';
import { linkedGa4PropertyId, normaliseGa4PropertyId } from '../../google-properties.ts';
import type { Period } from '../../history/periods.ts';
import type { Investigation, RouteFreeze } from '../../search/investigation.ts';

/** What the weekly report is made from, in the words of whoever keeps it. */
export interface WeeklyInputs {
  site: WeeklySite;
  search: WeeklySearch;
  /** The report's week, and the one before. */
  traffic: WeeklyTraffic;
  earlier: WeeklyTraffic;
  events: WeeklyEvents;
  /** Some of it is a copy that was kept while the service was away. */
  offline: boolean;
}

export interface WeeklySite {
  site_uid: string;
  domain: string;
  gsc_property: string | null;
  ga4_property_id: string | null;
}

export type WeeklySearch = Pick<
  Investigation,
  | 'siteUid'
  | 'days'
  | 'property'
  | 'filterScope'
  | 'current'
  | 'previous'
  | 'whoseSearches'
  | 'daily'
  | 'stale'
> & { freeze: Pick<RouteFreeze, 'active'> };

export type WeeklyTraffic = Pick<
  OrganicTraffic,
  | 'siteUid'
  | 'property'
  | 'days'
  | 'startDate'
  | 'endDate'
  | 'state'
  | 'knownDays'
  | 'organicSessions'
  | 'whoseVisits'
  | 'landingPages'
>;

export interface WeeklyEvents {
  siteUid: string;
  releases: readonly WeeklyRelease[];
  activeFreeze: Pick<RouteFreeze, 'active'>;
}

export interface WeeklyRelease {
  id: number;
  site_uid: string;
  release_date: string;
  affected_prefixes: readonly string[];
  /** Also the day on which the freeze ends. */
  post_crawl_read_date: string | null;
  freeze_active: boolean;
  awaitingDeployment?: boolean | undefined;
}

/** The site's searches. Without a linked property its history says nothing about this week, however much there is. */
export function weeklySearch(site: Pick<WeeklySite, 'gsc_property'>, search: WeeklySearch): WeeklySearch {
  if (site.gsc_property?.trim()) return search;
  const { siteUid, days, freeze } = search;
  return {
    siteUid,
    days,
    freeze,
    property: null,
    filterScope: 'unfiltered',
    current: null,
    previous: null,
    daily: [],
    stale: false,
  };
}

/**
 * Whether all of it is about one site, its properties of today and the same two weeks. Kept copies can agree with one
 * another and still be of a property that the site has no longer.
 */
export function aligned(siteUid: string, { site, search, traffic, earlier, events }: WeeklyInputs): boolean {
  const end = traffic.endDate;
  if (!isIsoDate(end)) return false;
  const current = { startDate: addDays(end, -6), endDate: end };
  const previous = { startDate: addDays(end, -13), endDate: addDays(end, -7) };
  const linked = linkedGa4PropertyId(site.ga4_property_id);
  return (
    site.site_uid === siteUid &&
    [search, traffic, earlier, events].every((each) => each.siteUid === siteUid) &&
    [search, traffic, earlier].every(({ days }) => days === 7) &&
    searchProperty(site.gsc_property) === searchProperty(search.property) &&
    [traffic, earlier].every(({ property }) => normaliseGa4PropertyId(property ?? '') === linked) &&
    isPeriod(traffic, current) &&
    isPeriod(earlier, previous) &&
    (search.current && search.previous
      ? isPeriod(search.current, current) && isPeriod(search.previous, previous)
      : search.current === search.previous)
  );
}

function isPeriod(one: Period, other: Period): boolean {
  return one.startDate === other.startDate && one.endDate === other.endDate;
}

/** Only for comparing. */
function searchProperty(value: string | null): string {
  const property = value?.trim() ?? '';
  if (/^sc-domain:/i.test(property)) return property.toLowerCase();
  return URL.parse(property)?.href ?? property;
}
