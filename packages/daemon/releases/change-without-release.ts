import type { PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import { isAroundChristmas } from '#shared/around-christmas.ts';
import { sumOf } from '#shared/sum.ts';
import { METHOD } from './metric-tests.ts';
import { dispersion } from './statistics/dispersion.ts';
import { tails } from './statistics/welch-test.ts';

export type ClicksOnDay = Pick<PropertyDay, 'date' | 'clicks'>;

/** What tells how the clicks would have changed without a release. Read only where they did change. */
export interface Untouched {
  /** The site's other pages, counted like those of the release. None where that is about the whole site. */
  otherPages: () => readonly ClicksOnDay[];
  /** What the release is judged by, 364 days earlier. Each day stands under the date of its match. */
  yearBefore: () => readonly ClicksOnDay[];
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
export function chanceWithoutRelease(periods: Matched, { otherPages, yearBefore }: Untouched): number {
  const others = matching(periods, otherPages());
  const isTelling = clicksADay(others.found) >= TELLING_CLICKS_A_DAY;
  const { own, found } = isTelling ? others : matching(periods, yearBefore());
  const isKnown = own.before.length >= METHOD.min_window_days;
  const isChristmas = [...periods.before, ...periods.after].some(({ date }) => isAroundChristmas(date));
  if (isKnown) {
    const { size, variance } = expected(changeOf(found), isChristmas);
    return chanceOf(own, { size, variance: variance + (isTelling ? 0 : SINCE_LAST_YEAR ** 2) });
  }
  return isChristmas ? 1 : chanceOf(periods, { size: 0, variance: DRIFT ** 2 });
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

function clicksADay({ before, after }: Matched): number {
  const days = [...before, ...after];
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
  // Half a click more on both sides keeps a period without any from being infinitely far away.
  const [pre, post] = [before, after].map((days) => sumOf(days, ({ clicks }) => clicks) + 0.5) as [
    number,
    number,
  ];
  return {
    size: Math.log(post / pre),
    variance: factor * (1 / pre + 1 / post),
    freedom,
  };
}

/** The chance by Student's distribution, since some days tell only roughly how much days vary. */
function chanceOf(periods: Matched, { size, variance }: Expected): number {
  const own = changeOf(periods);
  const beyond = (own.size - size) / Math.sqrt(own.variance + variance);
  const further = tails(beyond, own.freedom) / 2;
  return beyond * own.size > 0 ? further : 1 - further;
}
