import type { SiteSettings } from '#daemon/sites/site-settings.ts';
import type { ClientGroup } from '#engine/storage/workspace/sites.ts';
import type { HolidayRegion } from '#shared/holiday-regions.ts';

/** A business of the seeded workspace, with how people search for it. */
export interface Business {
  slug: string;
  name: string;
  domain: string;
  group: ClientGroup;
  region: HolidayRegion;
  timeZone: string;
  tags: string[];
  /** Its site was added this many days ago, or minutes ago if it is 0. */
  addedDaysAgo: number;
  /** Where it works. The first suburb is its own. */
  suburbs: string[];
  /** The middle of the first one. */
  center: readonly [latitude: number, longitude: number];
  settings?: SiteSettings;
  /** Left out where its home page says what it does and where. */
  homeTitle?: string;
  /** Left out while Google knows nothing of it. */
  demand?: Demand;
}

export interface Demand {
  /** Clicks on an average day of this year. */
  clicks: number;
  /** How many times as many as a year before. */
  growth: number;
  /** By weekday, Monday first, and by month: around 1. */
  week: readonly number[];
  season: readonly number[];
  /** How much of that is left in the fortnight around Christmas. */
  christmas: number;
  /** Where its pages usually stand. */
  position: number;
  /** What people type who look for this business, and how much of its clicks they make. */
  brand: string[];
  brandShare: number;
  /** What else people type, with the page that Google shows for it. Services are also searched for by suburb. */
  services: Record<string, string>;
  guides: Record<string, string>;
  changes?: Change[];
}

/** What happened to the searches that lead to some pages. */
export interface Change {
  /** How many days ago it began, and ended if it did. */
  from: number;
  to?: number;
  /** What the pages' paths begin with. */
  pages: string;
  times: number;
  /** By how many places they moved up. */
  places?: number;
}

/** A business's pages that Google knows, as paths. */
export function pagesOf({ suburbs, demand }: Business): string[] {
  const { services = {}, guides = {} } = demand ?? {};
  const areas = suburbs.slice(0, 3).map(areaPage);
  return [
    ...new Set(['/', ...Object.values(services), ...Object.values(guides), ...areas, '/about', '/contact']),
  ];
}

export function areaPage(suburb: string): string {
  return `/areas/${suburb.toLowerCase().replaceAll(' ', '-')}`;
}

export function addressOf({ domain }: Pick<Business, 'domain'>, path = '/'): string {
  return `https://${domain}${path}`;
}
