import type { PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import { isAroundChristmas } from '#shared/around-christmas.ts';
import { addDays } from '#shared/calendar-day.ts';
import { sumOf } from '#shared/sum.ts';
import { METHOD } from './metric-tests.ts';
import { dispersion } from './statistics/dispersion.ts';
import { temperedDays } from './statistics/tempered-days.ts';
import { tails } from './statistics/welch-test.ts';

export type ClicksOnDay = Pick<PropertyDay, 'date' | 'clicks'>;

/** What tells how the clicks would have changed without a release. Read only where they did change. */
export interface Untouched {
  /** The site's other pages, counted like those of the release. None where that is about the whole site. */
  otherPages: () => readonly ClicksOnDay[];
  /** What the release is judged by, 364 days earlier. Each day stands under the date of its match. */
  yearBefore: () => readonly ClicksOnDay[];
  /** What the searches brought in a period that lead to the release's pages. None where it is about the whole site. */
  searches: (startDate: string, endDate: string) => readonly SearchesOnDay[];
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

/** Of what the pages won, so much has to be lost elsewhere before it counts as moved, and of what they lost, so much won. */
const MOVED = { won: 0.3, lost: 0.5 };
/** A smaller part of what the same searches bring elsewhere comes and goes by chance. */
const LEAST_MOVE = 0.2;

const WEEK = 7;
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
  if (hadBegun(periods)) return 1;
  const chance = chanceOfPages(periods, untouched);
  // No verdict is left to take back.
  if (chance > METHOD.alpha_primary) return chance;
  // Those of later days would change what a final verdict is held against.
  const dates = [...periods.weeksBefore, ...periods.before, ...periods.after].map(({ date }) => date).sort();
  const searches = new Map(untouched.searches(dates[0]!, dates.at(-1)!).map((day) => [day.date, day]));
  const pages = counted(periods, ({ date }) => searches.get(date)?.own ?? 0);
  const site = counted(periods, ({ date }) => searches.get(date)?.site ?? 0);
  if (!changedPlaces(periods, pages, site)) return chance;
  if (changeOf(site).size * changeOf(periods).size <= 0) return 1;
  // Held against the whole site: among its other pages are those that changed places with these.
  const others = new Map(untouched.otherPages().map(({ date, clicks }) => [date, clicks]));
  const all = counted(periods, ({ date, clicks }) => clicks + (others.get(date) ?? 0));
  const otherPages = () => [...all.weeksBefore, ...all.before, ...all.after];
  return Math.max(chance, chanceOfPages(site, { ...untouched, otherPages }));
}

/** Whether half of the change was there in the week before the release: pages are often touched because they have changed. */
function hadBegun({ before, after, weeksBefore }: Matched): boolean {
  if (weeksBefore.length < 2 * WEEK) return false;
  const earlier = averageOf(weeksBefore.slice(0, -WEEK));
  const direction = Math.sign(averageOf(after) - averageOf(before));
  const change = direction * (averageOf(after) - earlier);
  return change > 0 && direction * (averageOf(weeksBefore.slice(-WEEK)) - earlier) >= change / 2;
}

/**
 * Whether people found other pages of the site in place of these by the same searches, or these in place of others. Those from
 * abroad count as lost elsewhere, since the site's totals leave them out.
 */
function changedPlaces(all: Matched, pages: Matched, site: Matched): boolean {
  // Google names only some of the searches, and chance decides which of the change these are.
  const named = averageOf([...pages.before, ...pages.after]) / averageOf([...all.before, ...all.after]);
  const won = named * gainOf(all);
  const lostElsewhere = gainOf(pages) - gainOf(site);
  const elsewhere = averageOf(site.before) - averageOf(pages.before);
  return (
    Math.abs(lostElsewhere) >= LEAST_MOVE * elsewhere &&
    lostElsewhere / won >= (won > 0 ? MOVED.won : MOVED.lost)
  );
}

/** The same days with other clicks. */
function counted({ before, after, weeksBefore }: Matched, clicksOn: (day: ClicksOnDay) => number): Matched {
  const count = (days: readonly ClicksOnDay[]) =>
    days.map((day) => ({ date: day.date, clicks: clicksOn(day) }));
  return { before: count(before), after: count(after), weeksBefore: count(weeksBefore) };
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
 * What the pages did by themselves at the same time of the year before. Some seasons begin within days, which the weeks
 * compared tell, others over months, which only more days tell from chance: the larger of both counts.
 */
function ownSeason(periods: Matched, lastYear: readonly ClicksOnDay[]): Expected {
  const ofWeeks = seasonWithin(periods.before.length, periods, lastYear);
  const ofMonth = seasonWithin(MONTH, periods, lastYear);
  return Math.abs(ofWeeks.size) > Math.abs(ofMonth.size) ? ofWeeks : ofMonth;
}

/**
 * The season by so many days and as many after them, as far as it was more than chance and the pages lost or won it back
 * since: a page that was new then, or better from then on, has none.
 */
function seasonWithin(
  length: number,
  { before, weeksBefore }: Matched,
  lastYear: readonly ClicksOnDay[],
): Expected {
  const known = new Map(lastYear.map((day) => [day.date, day]));
  const pairs = weeksBefore.slice(-length).flatMap(({ date }) => {
    const [earlier, later] = [known.get(date), known.get(addDays(date, length))];
    const isUsual = earlier && later && ![date, later.date].some(isAroundChristmas);
    return isUsual ? [{ earlier, later }] : [];
  });
  const none = { size: 0, variance: 0 };
  if (pairs.length < METHOD.target_window_days) return none;
  const [earlier, later] = [pairs.map((pair) => pair.earlier), pairs.map((pair) => pair.later)];
  const { size, variance } = changeOf({ before: earlier, after: later, weeksBefore: earlier });
  const direction = Math.sign(size);
  const level = (days: readonly ClicksOnDay[]) => Math.log((temperedSum(days) + 0.5) / days.length);
  const returned = direction * (level(later) - level(before)) + DRIFT;
  const season = Math.max(0, Math.min(Math.abs(size), returned));
  if (season ** 2 <= variance) return none;
  const trust = 1 - variance / season ** 2;
  // On average, so many days lie between those compared.
  const part = (before.length + 1) / length;
  return { size: direction * part * trust * season, variance: part ** 2 * trust * variance };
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

/** In clicks a day. */
function gainOf({ before, after }: Matched): number {
  return averageOf(after) - averageOf(before);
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
