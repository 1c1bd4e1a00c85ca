import type { PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import { isAroundChristmas } from '#shared/around-christmas.ts';
import { addDays } from '#shared/calendar-day.ts';
import { sum, sumOf } from '#shared/sum.ts';
import { METHOD } from './metric-tests.ts';
import { dispersion } from './statistics/dispersion.ts';
import { temperedDays } from './statistics/tempered-days.ts';
import { tails, welchTest } from './statistics/welch-test.ts';

export type ClicksOnDay = Pick<PropertyDay, 'date' | 'clicks'>;

/** What tells how the clicks would have changed without a release. Read only where they did change. */
export interface Untouched {
  /** The site's other pages, counted like those of the release. None where that is about the whole site. */
  otherPages: () => readonly ClicksOnDay[];
  /** What the release is judged by, 364 days earlier. Each day stands under the date of its match. */
  yearBefore: () => readonly ClicksOnDay[];
  /** The searches that lead to the release's pages. None where it is about the whole site. */
  searches: () => readonly SearchesOnDay[];
}

/** The clicks that the same searches brought on a day. */
export interface SearchesOnDay {
  date: string;
  /** To the release's pages, worldwide. */
  own: number;
  /** To the whole site, from where its totals are counted. */
  site: number;
}

/** With fewer, the other pages tell less of a season than the year before. */
const TELLING_CLICKS_A_DAY = 3;
/**
 * By how much pages drift from the rest of their site, or from their own year before, within some weeks, as a fraction:
 * Google ranks pages anew, and sometimes all of a site together.
 */
const DRIFT = 0.15;
/** The year before tells the season, but not how Google has ranked the site anew since, which does about so much. */
const SINCE_LAST_YEAR = 0.08;

/** A season is told by whole months, which tell it better than the weeks compared. */
const MONTH = 28;

/** Two periods of which each day has its weekday's match in the other, in the same order. */
interface Matched {
  before: readonly ClicksOnDay[];
  after: readonly ClicksOnDay[];
  /** More days before the release, which help to tell how much days vary. */
  weeksBefore: readonly ClicksOnDay[];
}

interface Change {
  /** As a logarithm, so that half as many weigh as much as twice as many. */
  size: number;
  /** The variance of the size, by chance alone. */
  variance: number;
  /** How many days tell the variance. */
  freedom: number;
}

type Expected = Omit<Change, 'freedom'>;

/**
 * How likely the clicks would have changed at least as much without the release. 1 around Christmas where nothing tells
 * what that does to the site.
 */
export function chanceWithoutRelease(periods: Matched, untouched: Untouched): number {
  const chance = chanceOfPages(periods, untouched);
  // No verdict is left to take back.
  if (chance > METHOD.alpha_primary) return chance;
  const searches = untouched.searches();
  if (!isOffset(periods, searches)) return chance;
  return Math.max(chance, chanceOfSite(periods, searches, untouched.otherPages()));
}

function chanceOfPages(periods: Matched, { otherPages, yearBefore }: Untouched): number {
  const others = matching(periods, otherPages());
  const isTelling = averageOf([...others.found.before, ...others.found.after]) >= TELLING_CLICKS_A_DAY;
  const lastYear = yearBefore();
  const { own, found } = isTelling ? others : matching(periods, lastYear);
  const isKnown = own.before.length >= METHOD.min_window_days;
  const isChristmas = [...periods.before, ...periods.after].some(({ date }) => isAroundChristmas(date));
  if (!isKnown) return isChristmas ? 1 : chanceOf(periods, { size: 0, variance: DRIFT ** 2 });
  const usual = expected(changeOf(found), isChristmas);
  const more = isTelling ? ownSeason(periods, lastYear) : { size: 0, variance: SINCE_LAST_YEAR ** 2 };
  return chanceOf(own, { size: usual.size + more.size, variance: usual.variance + more.variance });
}

/**
 * What the pages did by themselves in the same months of the year before, as far as it was more than chance and they lost or
 * won it back since: a page that was new then, or better from then on, has no season.
 */
function ownSeason({ before, weeksBefore }: Matched, lastYear: readonly ClicksOnDay[]): Expected {
  const known = new Map(lastYear.map((day) => [day.date, day]));
  const pairs = weeksBefore.flatMap(({ date }) => {
    const [earlier, later] = [known.get(date), known.get(addDays(date, MONTH))];
    const isUsual = earlier && later && ![date, later.date].some(isAroundChristmas);
    return isUsual ? [{ earlier, later }] : [];
  });
  const none = { size: 0, variance: 0 };
  if (pairs.length < METHOD.target_window_days) return none;
  const [earlier, later] = [pairs.map((pair) => pair.earlier), pairs.map((pair) => pair.later)];
  const { size, variance } = changeOf({ before: earlier, after: later, weeksBefore: earlier });
  const direction = Math.sign(size);
  const [then, now] = [later, before].map((days) => (temperedSum(days) + 0.5) / days.length) as [
    number,
    number,
  ];
  const returned = direction * Math.log(then / now) + DRIFT;
  const season = Math.max(0, Math.min(Math.abs(size), returned));
  if (season ** 2 <= 2 * (variance + SINCE_LAST_YEAR ** 2)) return none;
  // On average, the days compared are nearer to each other than a month.
  const part = (before.length + 1) / MONTH;
  return { size: direction * part * season, variance: part ** 2 * variance + SINCE_LAST_YEAR ** 2 };
}

/**
 * Whether other pages clearly lost by the same searches what these won, or won what they lost, or people abroad made up for
 * it, whom the site's totals leave out.
 */
function isOffset({ before, after }: Matched, searches: readonly SearchesOnDay[]): boolean {
  const elsewhere = new Map(searches.map(({ date, own, site }) => [date, site - own]));
  const [pre, post] = [before, after].map((days) => days.map(({ date }) => elsewhere.get(date) ?? 0)) as [
    number[],
    number[],
  ];
  const change = averageOf(after) - averageOf(before);
  const isOpposite = change * (sum(post) / post.length - sum(pre) / pre.length) < 0;
  return isOpposite && (welchTest(pre, post) ?? 1) <= METHOD.alpha_primary;
}

/** The same chance for the whole site's clicks by the searches that lead to the release's pages. */
function chanceOfSite(
  periods: Matched,
  searches: readonly SearchesOnDay[],
  otherPages: readonly ClicksOnDay[],
): number {
  const bySearches = new Map(searches.map(({ date, site }) => [date, site]));
  const byOthers = new Map(otherPages.map(({ date, clicks }) => [date, clicks]));
  const count = (clicksOn: (day: ClicksOnDay) => number): Matched => {
    const counted = (days: readonly ClicksOnDay[]) =>
      days.map((day) => ({ date: day.date, clicks: clicksOn(day) }));
    const { before, after, weeksBefore } = periods;
    return { before: counted(before), after: counted(after), weeksBefore: counted(weeksBefore) };
  };
  const site = count(({ date }) => bySearches.get(date) ?? 0);
  const all = count(({ date, clicks }) => clicks + (byOthers.get(date) ?? 0));
  const isSameWay = changeOf(site).size * changeOf(periods).size > 0;
  return isSameWay ? chanceOf(site, expected(changeOf(all), false)) : 1;
}

/** The days of two periods that are known elsewhere too, there and here. */
function matching(
  { before, after, weeksBefore }: Matched,
  days: readonly ClicksOnDay[],
): { own: Matched; found: Matched } {
  const known = new Map(days.map((day) => [day.date, day]));
  const pairs = before.flatMap((day, index) => {
    const match = after[index]!;
    const [foundBefore, foundAfter] = [known.get(day.date), known.get(match.date)];
    return foundBefore && foundAfter ? [{ day, match, foundBefore, foundAfter }] : [];
  });
  return {
    own: { before: pairs.map(({ day }) => day), after: pairs.map(({ match }) => match), weeksBefore },
    found: {
      before: pairs.map(({ foundBefore }) => foundBefore),
      after: pairs.map(({ foundAfter }) => foundAfter),
      weeksBefore: days.filter(({ date }) => date <= before.at(-1)!.date),
    },
  };
}

function averageOf(days: readonly ClicksOnDay[]): number {
  return days.length === 0 ? 0 : sumOf(days, ({ clicks }) => clicks) / days.length;
}

/**
 * What a change elsewhere lets expect here. A few clicks change by chance too, so it counts only as far as it is more than
 * that and the usual drift, and in full around Christmas, when every business changes.
 */
function expected({ size, variance }: Change, isChristmas: boolean): Expected {
  if (isChristmas) return { size, variance };
  const spread = Math.max(DRIFT ** 2, size ** 2 - variance);
  const trust = spread / (spread + variance);
  return { size: trust * size, variance: trust * variance };
}

function changeOf({ before, after, weeksBefore }: Matched): Change {
  const counts = (days: readonly ClicksOnDay[]) => days.map(({ date, clicks }) => ({ date, count: clicks }));
  const { factor, freedom } = dispersion(counts(weeksBefore), counts(after));
  // As many independent events. Half of one more on both sides keeps a period without any from being infinitely far away.
  const [pre, post] = [before, after].map((days) => temperedSum(days) / factor + 0.5) as [number, number];
  return {
    size: Math.log(post / pre),
    variance: 1 / pre + 1 / post,
    freedom,
  };
}

function temperedSum(days: readonly ClicksOnDay[]): number {
  return sumOf(temperedDays(days), ({ clicks }) => clicks);
}

/** The chance by Student's distribution, since some days tell only roughly how much days vary. */
function chanceOf(periods: Matched, { size, variance }: Expected): number {
  const own = changeOf(periods);
  const beyond = (own.size - size) / Math.sqrt(own.variance + variance);
  const further = tails(beyond, own.freedom) / 2;
  return beyond * own.size > 0 ? further : 1 - further;
}
