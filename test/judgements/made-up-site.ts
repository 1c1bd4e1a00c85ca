import holidays from '#daemon/holidays/au-holidays.json' with { type: 'json' };
import { addDays } from '#shared/calendar-day.ts';
import { DAY_MS } from '#shared/durations.ts';
import { sumOf } from '#shared/sum.ts';
import { Random } from '../world/seeded/random.ts';

/**
 * A business whose searches come as they do by themselves: by weekday, season and holiday, by chance, and as Google ranks
 * its pages anew. Only what stands in `changes` was anybody's doing, so whatever else is judged a change is a mistake.
 */
export interface MadeUpSite {
  /** Also the seed of its chance. */
  slug: string;
  kind: keyof typeof KINDS;
  /** On an average day, of all pages together. */
  clicks: number;
  /** Each page's share of them, by path. */
  pages: Record<string, number>;
  /** How many times as many clicks it gets each year. 1 when absent */
  growth?: number;
  /** How many times as strongly as usual Google changes its opinion of the site and its pages. 1 when absent */
  restless?: number;
  /** How many times as often as people programs read its results, for some weeks on end. 0 when absent */
  readByPrograms?: number;
  changes?: readonly Change[];
  /** Pages that people look for at some time of the year, by path. */
  seasons?: Record<string, Season>;
  /** Those that lead to several pages. */
  shared?: readonly SharedSearch[];
  /** What part of a page's clicks comes by the searches of another one. */
  borrowed?: readonly Borrowed[];
  /** What part of the clicks comes by searches that Google names. 0.65 when absent */
  named?: number;
  /** What part of the clicks comes from people abroad. None when absent */
  abroad?: number;
}

export interface Borrowed {
  path: string;
  from: string;
  part: number;
}

/** A search for which Google shows two pages: one below the other, one or the other, or one in place of the other. */
export interface SharedSearch {
  /** Null for rare ones, whose words Google keeps to itself. */
  query: string | null;
  paths: readonly [string, string];
  shown: 'together' | 'in turn' | { movedOn: string };
  /** How often the second page stands below the first, where both are shown together. Always when absent */
  joins?: number;
  /** On an average day. */
  times: number;
  position: number;
  /** How many of those who see the first page choose it. */
  rate: number;
}

export interface Season {
  /** Such as "01-15". */
  peak: string;
  /** How many times as many clicks come then as half a year later. */
  times: number;
}

/** What truly happened to the clicks of some pages: times so many from a day on, up to another. */
export interface Change {
  from: string;
  to?: string;
  /** All when absent */
  pages?: readonly string[];
  times: number;
  /** By how many places the pages fall in the results. */
  sinks?: number;
  /** How many times as often they are shown, where people search more or less. */
  shown?: number;
  /** How many times the usual clicks come from people abroad besides. None when absent */
  abroad?: number;
  /** How many times as many searches and clicks are left with each further week. 1 when absent */
  eachWeek?: number;
  /** Only the rare searches bring more or fewer clicks, as far as they can. */
  isOfRare?: boolean;
  /** The page that people find from then on by the same searches, and for what part of the clicks that were lost. */
  successor?: { path: string; part: number };
}

/** The searches of one kind that led to a page on one day. */
export interface PageSearches {
  path: string;
  /** Null for rare searches, whose words Google keeps to itself. */
  query: string | null;
  clicks: number;
  impressions: number;
  position: number;
  /** Shown below another page of the site, so that the site itself was shown no more often. */
  isBelow?: boolean;
  /** By people abroad only. */
  isAbroad?: boolean;
}

/** Monday first, then how much of the usual is left in the days around Christmas and in the weeks beside them. */
const KINDS = {
  trade: { week: [1.18, 1.12, 1.08, 1.06, 1, 0.8, 0.76], christmas: 0.5, around: 0.9 },
  office: { week: [1.3, 1.28, 1.24, 1.18, 1.04, 0.46, 0.5], christmas: 0.25, around: 0.85 },
} as const;

/** How much days differ beyond chance: all pages of a site together, and each page by itself. */
const SITE_NOISE = 0.11;
const PAGE_NOISE = 0.07;
/** Google ranks a page anew about so often, and a whole site by its large updates. */
const DAYS_OF_A_PAGE_RANK = 60;
const DAYS_OF_A_SITE_RANK = 120;
const RANK_NOISE = 0.12;
/** Programs begin or cease to read results about so often. They also read on to where people never get. */
const DAYS_OF_READING = 40;
const PLACE_OF_PROGRAMS = 30;

const SEARCHES = [
  { words: (page: string) => page, share: 0.45, position: 3 },
  { words: (page: string) => `${page} near me`, share: 0.2, position: 5 },
  { words: () => null, share: 0.35, position: 6 },
];
const NAMED = 0.65;
/** Of those who see a page at the top of the results, so many choose it, and further down as many fewer. */
const CHOSEN = 0.3;

export function searchesOn(site: MadeUpSite, date: string): PageSearches[] {
  const day = new Random(`${site.slug} ${date}`);
  const busy = usualShare(site.kind, date) * Math.exp(SITE_NOISE * day.normal() - SITE_NOISE ** 2 / 2);
  const years = (Date.parse(date) - Date.parse('2026-01-01')) / (365 * DAY_MS);
  const level = site.clicks * busy * (site.growth ?? 1) ** years * rank(site, '', date);
  const shared = (site.shared ?? []).flatMap((search) => sharedOn(site, search, busy, date));
  const inForce = (site.changes ?? []).filter(({ from, to }) => date >= from && (!to || date <= to));
  const usualOf = (path: string) => level * site.pages[path]! * seasonOn(site.seasons?.[path], date);
  const own = Object.entries(site.pages).flatMap(([path, share]) => {
    const chance = new Random(`${site.slug}${path} ${date}`);
    const changes = inForce.filter(({ pages }) => !pages || pages.includes(path));
    const ranked = rank(site, path, date);
    const usual = usualOf(path);
    const [ofRare, ofAll] = [true, false].map((isOfRare) =>
      changes
        .filter((change) => (change.isOfRare ?? false) === isOfRare)
        .reduce((product, change) => product * change.times * fading(change, date), 1),
    ) as [number, number];
    const clicks = usual * ranked * Math.exp(PAGE_NOISE * chance.normal() - PAGE_NOISE ** 2 / 2) * ofAll;
    const sunk = changes.reduce((sum, { sinks = 0 }) => sum + sinks, 0);
    const searched = changes.reduce(
      (product, change) => product * (change.shown ?? 1) * fading(change, date),
      usual,
    );
    const programs = new Random(`${site.slug}${path} programs ${date}`);
    const read = readingOn(site, date) * level * share;
    const byPeople = searchesOf(site, path, ofRare).flatMap(({ query, part, position }): PageSearches[] => {
      const stands = Math.max(1, position + sunk - 8 * (ranked - 1) + 0.4 * chance.normal());
      // Where a page has sunk it is still shown, and chosen less often.
      const rate = CHOSEN / position;
      const shown = chance.count((searched * part) / rate);
      const chosen = chance.count(clicks * part);
      const impressions = Math.max(shown, chosen) + programs.count((read * part) / rate);
      if (impressions === 0) return [];
      return [{ path, query, clicks: chosen, impressions, position: stands }];
    });
    const inherited = inForce.flatMap(({ pages = [], times, successor }) =>
      successor?.path === path
        ? pages.flatMap((page) => {
            const lost = (1 - times) * usualOf(page);
            return foundOn(site, path, page, successor.part * lost, date);
          })
        : [],
    );
    const abroad = sumOf(changes, (change) => change.abroad ?? 0) * usual;
    const byAll = [
      ...byPeople,
      ...inherited,
      ...foundOn(site, path, path, abroad, `${date} abroad`).map((row) => ({ ...row, isAbroad: true })),
    ];
    const impressions = programs.count(read / 0.1);
    if (impressions === 0) return byAll;
    const query = `best ${nameOf(path, site)}`;
    return [...byAll, { path, query, clicks: 0, impressions, position: PLACE_OF_PROGRAMS }];
  });
  return [...own, ...shared].flatMap((row) => partedByCountry(site, row, date));
}

/** The searches that lead to a page, and what part of its clicks each brings, where the rare ones changed all by so much. */
function searchesOf(site: MadeUpSite, path: string, ofRare = 1) {
  const borrowed = (site.borrowed ?? []).filter((each) => each.path === path);
  const named = Math.min(ofRare, site.named ?? NAMED);
  return [{ from: path, part: 1 - sumOf(borrowed, ({ part }) => part) }, ...borrowed].flatMap(
    ({ from, part }) =>
      SEARCHES.map(({ words, share, position }) => {
        const query = words(nameOf(from, site));
        const ofKind = query === null ? (ofRare - named) / (1 - NAMED) : named / NAMED;
        return { query, part: part * share * ofKind, position };
      }),
  );
}

/** Further clicks on a page, by the searches of the same page or of another one. */
function foundOn(site: MadeUpSite, path: string, by: string, clicks: number, name: string): PageSearches[] {
  if (clicks === 0) return [];
  const chance = new Random(`${site.slug}${path} by ${by} ${name}`);
  return searchesOf(site, by).flatMap(({ query, part, position }) => {
    const chosen = chance.count(clicks * part);
    const impressions = Math.round((chosen * position) / CHOSEN);
    return chosen === 0 ? [] : { path, query, clicks: chosen, impressions, position };
  });
}

function partedByCountry({ slug, abroad = 0 }: MadeUpSite, row: PageSearches, date: string): PageSearches[] {
  if (abroad === 0 || row.isAbroad) return [row];
  const chance = new Random(`${slug}${row.path} ${row.query} from abroad ${date}`);
  const clicks = chance.share(row.clicks, abroad);
  const impressions = clicks + chance.share(row.impressions - row.clicks, abroad);
  return [
    { ...row, clicks: row.clicks - clicks, impressions: row.impressions - impressions },
    { ...row, clicks, impressions, isAbroad: true },
  ].filter((part) => part.impressions > 0);
}

/** On average 1 over a year, as near as it matters. */
function seasonOn(season: Season | undefined, date: string): number {
  if (!season) return 1;
  const days = (Date.parse(date) - Date.parse(`2026-${season.peak}`)) / DAY_MS;
  return season.times ** (Math.cos((2 * Math.PI * days) / 365.25) / 2);
}

function sharedOn({ slug }: MadeUpSite, search: SharedSearch, busy: number, date: string): PageSearches[] {
  const { query, paths, shown, joins = 1, position, rate } = search;
  const chance = new Random(`${slug} ${query} ${date}`);
  const times = chance.count(busy * search.times);
  const ofFirst =
    shown === 'together'
      ? times
      : shown === 'in turn'
        ? chance.share(times, 0.5)
        : date < shown.movedOn
          ? times
          : 0;
  const ofSecond = shown === 'together' ? chance.share(times, joins) : times - ofFirst;
  const rows = [
    { path: paths[0], impressions: ofFirst, clicks: chance.share(ofFirst, rate) },
    {
      path: paths[1],
      impressions: ofSecond,
      clicks: chance.share(ofSecond, shown === 'together' ? 0.02 : rate),
    },
  ];
  return rows
    .map((row, at) => ({
      query,
      position,
      ...row,
      ...(shown === 'together' && at === 1 && { isBelow: true, position: position + 1 }),
    }))
    .filter(({ impressions }) => impressions > 0);
}

/** How many times an average day this one is by weekday, holiday and the weeks around Christmas. */
export function usualShare(kind: MadeUpSite['kind'], date: string): number {
  const { week, christmas, around } = KINDS[kind];
  const day = date.slice(5);
  const weekday = (new Date(date).getUTCDay() + 6) % 7;
  const isHoliday = date in holidays.regions.NSW;
  const usual = isHoliday ? Math.min(week[weekday]!, week[6]) : week[weekday]!;
  if (day >= '12-24' || day <= '01-02') return christmas * usual;
  return day >= '12-19' || day <= '01-09' ? around * usual : usual;
}

function fading({ from, eachWeek = 1 }: Change, date: string): number {
  return eachWeek ** Math.floor((Date.parse(date) - Date.parse(from)) / (7 * DAY_MS));
}

function readingOn({ slug, readByPrograms = 0 }: MadeUpSite, date: string): number {
  const since = Math.floor(Date.parse(date) / DAY_MS / DAYS_OF_READING);
  return new Random(`${slug} programs since ${since}`).next() < 0.5 ? readByPrograms : 0;
}

/** What Google's present opinion of a page, or of the whole site, does to its clicks. It changes on days of its own. */
function rank({ slug, restless = 1 }: MadeUpSite, path: string, date: string): number {
  const name = slug + path;
  const days = path === '' ? DAYS_OF_A_SITE_RANK : DAYS_OF_A_PAGE_RANK;
  const offset = new Random(name).whole(0, days - 1);
  const since = Math.floor((Date.parse(date) / DAY_MS + offset) / days);
  return Math.exp(restless * RANK_NOISE * new Random(`${name} rank ${since}`).normal());
}

function nameOf(path: string, { slug }: MadeUpSite): string {
  return path === '/' ? slug.replaceAll('-', ' ') : path.replaceAll(/[/-]+/g, ' ').trim();
}

/** Days on which something can be tried, one each week of a period. */
export function weekly(first: string, weeks: number): string[] {
  return Array.from({ length: weeks }, (_, week) => addDays(first, 7 * week + (week % 7)));
}
