import { addDays } from '#shared/calendar-day.ts';
import { DAY_MS } from '#shared/durations.ts';
import { sumOf } from '#shared/sum.ts';
import type { Searches } from '../google/search-console.ts';
import { addressOf, areaPage, type Business, type Demand, pagesOf } from './business.ts';
import { Random } from './random.ts';

/** Searches of one kind, as they come day after day. */
interface Interest {
  /** Null for rare searches, whose words Google keeps to itself. */
  query: string | null;
  page: string;
  /** Another page of the site that shows for the same searches. */
  rival?: string;
  /** In a day of this year. */
  impressions: number;
  position: number;
  /** How much likelier than others these people click. */
  appeal: number;
  country?: string;
}

/** What the business's own days are like: public holidays are quiet ones. */
export interface Days {
  today: string;
  holidays: ReadonlySet<string>;
}

const HIDDEN_SHARE = 0.16;
const YEAR = 365.25;
/** Google's days begin in the evening of an Australian one, and hold mostly the working hours of the next. */
const OF_NEXT_DAY = 0.8;

/** Every search of one of Google's days. The same each time, whoever asks for which days. */
export function searchesOn(business: Business, date: string, days: Days): Searches[] {
  const { demand } = business;
  if (!demand) return [];
  const chance = new Random(`${business.slug} ${date}`);
  const busy = busyness(demand, date, days) * Math.exp(0.07 * chance.normal());
  const daysAgo = daysBetween(date, days.today);
  return interestsOf(business).flatMap((interest) => {
    const { query, page, rival, appeal, country } = interest;
    const changes = (demand.changes ?? []).filter(
      ({ from, to = 0, pages }) => daysAgo < from && daysAgo >= to && page.startsWith(pages),
    );
    const times = changes.reduce((product, change) => product * change.times, busy);
    const impressions = chance.count(interest.impressions * times);
    if (impressions === 0) return [];
    const moved = sumOf(changes, ({ places = 0 }) => places);
    // A year ago the pages stood lower where the business has grown since.
    const position = Math.max(
      1,
      interest.position - moved + (demand.growth - 1) * 4 * (daysAgo / YEAR) + 0.5 * chance.normal(),
    );
    return [
      {
        date,
        query,
        page: addressOf(business, page),
        ...(rival && chance.next() < 0.5 && { alsoPages: [addressOf(business, rival)] }),
        ...(country && { country }),
        clicks: chance.share(impressions, clickRate(position, appeal)),
        impressions,
        position,
      },
    ];
  });
}

/** How many times an average day of this year it is, by season, weekday, growth and holidays. */
export function busyness(demand: Demand, date: string, { today, holidays }: Days): number {
  const next = addDays(date, 1);
  const ofDay = (day: string) => {
    const weekday = (new Date(day).getUTCDay() + 6) % 7;
    const usual = Math.min(
      demand.week[weekday]!,
      holidays.has(day) ? demand.week[6]! : Number.POSITIVE_INFINITY,
    );
    return isAroundChristmas(day) ? demand.christmas * usual : usual;
  };
  const season = demand.season[Number(date.slice(5, 7)) - 1]!;
  const growth = demand.growth ** (-daysBetween(date, today) / YEAR);
  return season * growth * (OF_NEXT_DAY * ofDay(next) + (1 - OF_NEXT_DAY) * ofDay(date));
}

/** Two weeks in which much of Australia is on holiday. */
function isAroundChristmas(day: string): boolean {
  return day.slice(5) >= '12-22' || day.slice(5) <= '01-04';
}

const known = new Map<string, Interest[]>();

function interestsOf(business: Business): Interest[] {
  return known.getOrInsertComputed(business.slug, () => scaled(business.demand!, namedInterests(business)));
}

function namedInterests(business: Business): Interest[] {
  const { slug, suburbs, demand } = business;
  const { brand, services, guides, position } = demand!;
  const chance = new Random(slug);
  const around = (places: number) => Math.max(1.2, position + places + 1.6 * chance.normal());
  const isLocal = suburbs.length > 1;

  const forBrand = brand.map(
    (query, rank): Interest => ({
      query,
      page: '/',
      impressions: 1 / (rank + 1),
      position: 1.1,
      appeal: 1.7,
    }),
  );
  const forServices = Object.entries(services).flatMap(([service, page], rank): Interest[] => {
    const weight = 3 / (rank + 2);
    const general = { page, impressions: weight, position: around(rank), appeal: 1 };
    if (!isLocal)
      return variantsOf(service).map((query, at) => ({ ...general, query, impressions: weight / (at + 1) }));
    return [
      { ...general, query: `${service} near me`, impressions: 1.5 * weight },
      ...suburbs.slice(0, rank === 0 ? 5 : 2).map((suburb, at): Interest => {
        const hasPage = rank === 0 && at < 3;
        return {
          query: `${service} ${suburb.toLowerCase()}`,
          page: hasPage ? areaPage(suburb) : page,
          ...(hasPage && { rival: page }),
          impressions: weight / (at + 1.3),
          position: around(at - 1),
          appeal: 1.1,
        };
      }),
      { ...general, query: `best ${service} ${suburbs[0]!.toLowerCase()}`, impressions: weight / 3 },
      { ...general, query: `cheap ${service} sydney`, impressions: weight / 8, position: around(12) },
    ];
  });
  const forGuides = Object.entries(guides).map(
    ([query, page]): Interest => ({ query, page, impressions: 2.4, position: around(3), appeal: 0.6 }),
  );
  return [...forBrand, ...forServices, ...forGuides];
}

function variantsOf(service: string): string[] {
  return [service, `${service} free`, `best ${service}`, `${service} australia`];
}

/** As many of each as make the clicks that the business has. */
function scaled(demand: Demand, interests: Interest[]): Interest[] {
  const forBrand = interests.filter(({ appeal }) => appeal > 1.5);
  const others = interests.filter(({ appeal }) => appeal <= 1.5);
  const { clicks, brandShare } = demand;
  const named = [
    ...withClicks(forBrand, clicks * brandShare),
    ...withClicks(others, clicks * (1 - brandShare - HIDDEN_SHARE)),
  ];
  const pages = [...new Set(others.map(({ page }) => page))];
  const hidden = withClicks(
    pages.map((page, rank) => ({
      query: null,
      page,
      impressions: 1 / (rank + 1),
      position: demand.position + 1,
      appeal: 1,
    })),
    clicks * HIDDEN_SHARE,
  );
  const abroad = { query: null, page: '/', position: 24, appeal: 0.3, country: 'usa' };
  return [...named, ...hidden, { ...abroad, impressions: clicks * 0.4 }];
}

function withClicks(interests: Interest[], clicks: number): Interest[] {
  const total = interests.reduce((sum, { impressions, position, appeal }) => {
    return sum + impressions * clickRate(position, appeal);
  }, 0);
  return interests.map((interest) => ({ ...interest, impressions: (interest.impressions * clicks) / total }));
}

/** How many of those who see a result at a position click it. */
function clickRate(position: number, appeal: number): number {
  return Math.min(0.62, (appeal * 0.3) / position ** 1.05);
}

function daysBetween(from: string, to: string): number {
  return Math.round((Date.parse(to) - Date.parse(from)) / DAY_MS);
}

/** How often each page is landed on, as shares. */
export function landingShares(business: Business): Map<string, number> {
  const shares = new Map(pagesOf(business).map((page) => [page, 0]));
  let total = 0;
  for (const { page, impressions, position, appeal } of interestsOf(business)) {
    const clicks = impressions * clickRate(position, appeal);
    shares.set(page, shares.get(page)! + clicks);
    total += clicks;
  }
  return new Map(
    [...shares].filter(([, clicks]) => clicks > 0).map(([page, clicks]) => [page, clicks / total]),
  );
}
