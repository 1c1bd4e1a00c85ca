import { isAroundChristmas } from '#shared/around-christmas.ts';
import {
  averageOf,
  type Change,
  type ClicksOnDay,
  changeOf,
  DRIFT,
  type Matched,
} from './change-of-clicks.ts';
import { changedPlaces, counted, type SearchesOnDay } from './changed-places.ts';
import { METHOD } from './metric-tests.ts';
import { ownSeason } from './own-season.ts';
import { tails } from './statistics/welch-test.ts';

/** What tells how the clicks would have changed without a release. Read only where they did change. */
export interface Untouched {
  /** The site's other pages, counted like those of the release. None where that is about the whole site. */
  otherPages: () => readonly ClicksOnDay[];
  /** What the release is judged by, 364 days earlier. Each day stands under the date of its match. */
  yearBefore: () => readonly ClicksOnDay[];
  /** What the searches brought in a period that lead to the release's pages. None where it is about the whole site. */
  searches: (startDate: string, endDate: string) => readonly SearchesOnDay[];
}

/** With fewer, the other pages tell less of a season than the year before. */
const TELLING_CLICKS_A_DAY = 3;
/** The year before tells the season, but not how Google has ranked the site anew since, which does about so much. */
const SINCE_LAST_YEAR = 0.08;
const WEEK = 7;

/**
 * How likely the clicks would have changed at least as much without the release. 1 around Christmas where nothing tells
 * what that does to the site.
 */
export function chanceWithoutRelease(periods: Matched, untouched: Untouched): number {
  if (hadBegun(periods)) return 1;
  const chance = chanceOfPages(periods, untouched);
  // No verdict is left to take back.
  if (chance > METHOD.alpha_primary) return chance;
  const site = changedPlaces(periods, untouched.searches);
  return site ? Math.max(chance, chanceOfSite(site, periods, untouched)) : chance;
}

/** Whether half of the change was there in the week before the release: pages are often touched because they have changed. */
function hadBegun({ before, after, weeksBefore }: Matched): boolean {
  if (weeksBefore.length < 2 * WEEK) return false;
  const earlier = averageOf(weeksBefore.slice(0, -WEEK));
  const direction = Math.sign(averageOf(after) - averageOf(before));
  const change = direction * (averageOf(after) - earlier);
  return change > 0 && direction * (averageOf(weeksBefore.slice(-WEEK)) - earlier) >= change / 2;
}

/** The same for what the whole site has by the searches of some pages. 1 where that didn't rise or fall as they did. */
function chanceOfSite(site: Matched, pages: Matched, untouched: Untouched): number {
  if (changeOf(site).size * changeOf(pages).size <= 0) return 1;
  // Held against all pages: among the others are those that changed places with these.
  const others = new Map(untouched.otherPages().map(({ date, clicks }) => [date, clicks]));
  const all = counted(pages, ({ date, clicks }) => clicks + (others.get(date) ?? 0));
  const otherPages = () => [...all.weeksBefore, ...all.before, ...all.after];
  return chanceOfPages(site, { ...untouched, otherPages });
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

/**
 * What a change elsewhere lets expect here. A few clicks change by chance too, so it counts only as far as it is more than
 * that and the usual drift, and in full around Christmas, when every business changes.
 */
function expected({ size, variance }: Change, isChristmas: boolean): Change {
  if (isChristmas) return { size, variance };
  const spread = Math.max(DRIFT ** 2, size ** 2 - variance);
  const trust = spread / (spread + variance);
  return { size: trust * size, variance: trust * variance };
}

/** The chance by Student's distribution, since some days tell only roughly how much days vary. */
function chanceOf(periods: Matched, { size, variance }: Change): number {
  const own = changeOf(periods);
  const beyond = (own.size - size) / Math.sqrt(own.variance + variance);
  const further = tails(beyond, own.freedom) / 2;
  return beyond * own.size > 0 ? further : 1 - further;
}
