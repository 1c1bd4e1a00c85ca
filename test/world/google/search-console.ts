import { DAY_MS, HOUR_MS } from '#shared/durations.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { sumOf } from '#shared/sum.ts';
import { refusals } from './refusals.ts';

/** People's searches of one kind on one day, in which the site was shown. */
export interface Searches {
  /** Google's day, by Pacific time. */
  date: string;
  /** Null where too few people searched for it: Google then counts them, but keeps their words to itself. */
  query: string | null;
  page: string;
  /** Other pages of the site that the same searches showed. */
  alsoPages?: string[];
  country?: string;
  device?: 'DESKTOP' | 'MOBILE' | 'TABLET';
  type?: string;
  clicks: number;
  impressions: number;
  position: number;
}

export interface StandInProperty {
  siteUrl: string;
  permissionLevel?: 'siteOwner' | 'siteFullUser' | 'siteRestrictedUser' | 'siteUnverifiedUser';
  searches?: Searches[];
  /** When it was added. Google shows nothing of a property that is new to it, and a day and a bit later everything. */
  addedAt?: Date;
  /** What is answered in place of them, mostly one of the `refusals`. */
  refuses?: () => Response;
  sitemaps?: object[];
  /** What Google has stored of an address; it knows nothing of others. */
  inspections?: Record<string, object>;
}

interface Query {
  startDate: string;
  endDate: string;
  dimensions?: string[];
  type?: string;
  dimensionFilterGroups?: { filters: Filter[] }[];
  aggregationType?: string;
  dataState?: string;
  rowLimit?: number;
  startRow?: number;
}

interface Filter {
  dimension: string;
  operator?: string;
  expression: string;
}

/** So long Google works on the first figures of a new property. */
const FIRST_FIGURES_MS = 30 * HOUR_MS;

/** The same searches on each day, for tests that need many days and no more. */
export function everyDay(from: string, to: string, searches: Omit<Searches, 'date'>[]): Searches[] {
  const days: Searches[] = [];
  for (let day = Date.parse(from); day <= Date.parse(to); day += DAY_MS) {
    const date = new Date(day).toISOString().slice(0, 10);
    days.push(...searches.map((each) => ({ ...each, date })));
  }
  return days;
}

export class SearchConsole {
  /** Add to it, take from it and change it as the test goes on. */
  readonly properties: StandInProperty[] = [];
  /** How many of the newest days may still change. */
  unfinishedDays = 3;
  /** The last day that Google shows anything of while it is late with all properties. */
  lateSince: string | null = null;
  requestsAMinute = 1_200;
  #lastMinute: number[] = [];

  /** Answers a path below "/webmasters/v3/sites" and the inspection of an address. */
  answer(path: string, body: unknown): Response {
    if (path === '/webmasters/v3/sites') return this.#sites();
    if (path === '/v1/urlInspection/index:inspect')
      return this.#inspect(body as { inspectionUrl: string; siteUrl: string });
    const [, name = '', call] = /^\/webmasters\/v3\/sites\/([^/]+)\/(.+)$/.exec(path) ?? [];
    const siteUrl = decodeURIComponent(name);
    const property = this.#readable(siteUrl);
    if (!property) return refusals.searchNoAccess(siteUrl);
    if (call === 'sitemaps')
      return Response.json({ ...(property.sitemaps && { sitemap: property.sitemaps }) });
    if (call !== 'searchAnalytics/query') return refusals.notFound('Not found.');
    if (property.refuses) return property.refuses();
    if (this.#isTooFast()) return refusals.searchTooFast();
    const firstIncompleteDate = pacificDateOf(new Date(Date.now() - (this.unfinishedDays - 1) * DAY_MS));
    return report(this.#shown(property), body as Query, firstIncompleteDate);
  }

  #shown({ searches = [], addedAt }: StandInProperty): Searches[] {
    if (addedAt && Date.now() - addedAt.getTime() < FIRST_FIGURES_MS) return [];
    return searches.filter(({ date }) => this.lateSince === null || date <= this.lateSince);
  }

  #isTooFast(): boolean {
    const now = Date.now();
    this.#lastMinute = this.#lastMinute.filter((at) => at > now - 60_000 && at <= now);
    return this.#lastMinute.push(now) > this.requestsAMinute;
  }

  #sites(): Response {
    if (this.properties.length === 0) return Response.json({});
    const siteEntry = this.properties.map(({ siteUrl, permissionLevel = 'siteOwner' }) => ({
      siteUrl,
      permissionLevel,
    }));
    return Response.json({ siteEntry });
  }

  #inspect({ inspectionUrl, siteUrl }: { inspectionUrl: string; siteUrl: string }): Response {
    const property = this.#readable(siteUrl);
    if (!property) return refusals.inspectionNoAccess();
    const inspectionResult = property.inspections?.[inspectionUrl] ?? {
      indexStatusResult: { verdict: 'NEUTRAL', coverageState: 'URL is unknown to Google' },
    };
    return Response.json({ inspectionResult });
  }

  #readable(siteUrl: string): StandInProperty | undefined {
    return this.properties.find(
      (property) => property.siteUrl === siteUrl && property.permissionLevel !== 'siteUnverifiedUser',
    );
  }
}

function report(searches: Searches[], query: Query, firstIncompleteDate: string): Response {
  const { dimensions = [], type = 'web', dataState = 'final', rowLimit = 1000, startRow = 0 } = query;
  const filters = (query.dimensionFilterGroups ?? []).flatMap((group) => group.filters);
  const isByPage =
    query.aggregationType === 'byPage' ||
    [...dimensions, ...filters.map(({ dimension }) => dimension)].includes('page');
  const known = ['date', 'query', 'page', 'country', 'device'];
  const unknown = dimensions.find((dimension) => !known.includes(dimension));
  if (unknown || rowLimit < 1 || rowLimit > 25_000) return refusals.searchBadRequest(unknown ?? 'rowLimit');
  if (isByPage && query.aggregationType === 'byProperty') return refusals.searchBadRequest('aggregationType');

  const counted = searches
    .filter(({ date }) => date >= query.startDate && date <= query.endDate)
    .filter((each) => (each.type ?? 'web') === type)
    .filter(({ date }) => dataState !== 'final' || date < firstIncompleteDate)
    // A page counts each time it shows, a property only once for each search.
    .flatMap((each) =>
      isByPage ? [each.page, ...(each.alsoPages ?? [])].map((page) => ({ ...each, page })) : [each],
    )
    .filter((each) => filters.every((filter) => fits(each, filter)))
    .filter(({ query }) => query !== null || !dimensions.includes('query'));
  const groups = Map.groupBy(counted, (each) => JSON.stringify(dimensions.map((name) => keyOf(each, name))));
  const rows = [...groups].map(([keys, group]) => {
    const total = (count: (each: Searches) => number) => sumOf(group, count);
    const clicks = total((each) => each.clicks);
    const impressions = total((each) => each.impressions);
    const position = total((each) => each.position * each.impressions) / impressions;
    return {
      ...(dimensions.length > 0 && { keys: JSON.parse(keys) as string[] }),
      clicks,
      impressions,
      ctr: clicks / impressions,
      position,
    };
  });
  const byDate = dimensions.indexOf('date');
  rows.sort(
    (a, b) => (byDate >= 0 ? a.keys![byDate]!.localeCompare(b.keys![byDate]!) : 0) || b.clicks - a.clicks,
  );
  const page = rows.slice(startRow, startRow + rowLimit);
  // Without searches on the unfinished days, Google doesn't name the first of them.
  const isUnfinished =
    dataState === 'all' && byDate >= 0 && counted.some(({ date }) => date >= firstIncompleteDate);
  return Response.json({
    ...(page.length > 0 && { rows: page }),
    responseAggregationType: isByPage ? 'byPage' : 'byProperty',
    ...(isUnfinished && { metadata: { firstIncompleteDate } }),
  });
}

function keyOf(searches: Searches, dimension: string): string {
  const { country = 'aus', device = 'MOBILE' } = searches;
  return String({ ...searches, country, device }[dimension as 'query']);
}

/** Any filter by words leaves out the searches whose words are hidden. */
function fits(searches: Searches, { dimension, operator = 'equals', expression }: Filter): boolean {
  if (dimension === 'query' && searches.query === null) return false;
  const value = keyOf(searches, dimension);
  switch (operator) {
    case 'equals':
      return value === expression;
    case 'notEquals':
      return value !== expression;
    case 'contains':
      return value.includes(expression);
    case 'notContains':
      return !value.includes(expression);
    case 'includingRegex':
      return new RegExp(expression).test(value);
    default:
      return !new RegExp(expression).test(value);
  }
}
