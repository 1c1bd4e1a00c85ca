import type { PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import { isAroundChristmas } from '#shared/around-christmas.ts';
import { addDays, datesBetween, daysSinceLastYears, YEAR_OF_WEEKS } from '#shared/calendar-day.ts';
import { dayNumber } from '#shared/timeline/day-numbers.ts';

const METRICS = ['clicks', 'impressions'] as const;
type Metric = (typeof METRICS)[number];

export interface Drop {
  metric: Metric;
  latest: number;
  usual: number;
  /** Whether less is usual than in the last weeks, as a year before. */
  isSeasonal?: boolean;
  /** Whether only the year still tells what is usual, as the last weeks are low too. */
  isLasting?: boolean;
}

/** What is low in the latest days of a site's searches, and how many of them that is. */
export interface Drops {
  days: number;
  drops: Drop[];
}

/** One day alone says little: people search for a plumber when something leaks. */
export const FEW_DAYS = 3;
/** Where fewer are usual in these, even days without any say little. */
const TELLING_CLICKS = 10;
const FORTNIGHT = 14;
/** What fell is back once a week is. Three good days come by chance too. */
const WEEK = 7;

const WEEKS_LATELY = 8;
const WEEKS_OF_A_YEAR = 52;
/** The share of the weeks to compare with that has to be known. */
const KNOWN = 3 / 4;
/** The same week a year before, and three on either side. */
const WEEKS_OF_SEASON = [49, 50, 51, 52, 53, 54, 55];
export const DAYS_COMPARED = 366 + 7 * WEEKS_LATELY + FORTNIGHT;

/** What a drop has to leave of the usual figure. A drop that has its alert ends a little above that. */
const WELL_BELOW = 0.6;
const BACK_TO_USUAL = 0.75;
/** A little above the middle of a year, so that half a year at the lower figure doesn't make it the usual one. */
const OF_THE_YEAR = 0.6;
/** How many times their spread figures have to fall by to be more than chance. Impressions come in bursts, but seldom cease. */
const MORE_THAN_CHANCE = { clicks: 3, impressions: 10 };
/** Figures of any size go down by up to such a share, with the weather and with how Google ranks the site. */
const RESTLESSNESS = { clicks: 0.3, impressions: 0.5 };
/** What is left of the impressions of a site that Google has dropped. Where only programs are gone, people are still shown it. */
const NEXT_TO_NONE = 1 / 50;
/** What the days around Christmas leave of the usual clicks of an office's site. */
export const LEFT_AT_CHRISTMAS = 0.25;

/**
 * Finds what has dropped in the latest days, or of a known drop what isn't back yet. Null where too few days are known.
 *
 * A drop is found beside the last weeks. These are soon those of the drop itself, so what is back is told by the whole year.
 * What the year did without just as well was a busy season, and no drop either.
 */
export function findDrops(days: readonly PropertyDay[], last: string, known: Drops | null): Drops | null {
  // Where Google hadn't shown the site yet, nobody could look for it.
  const first = days.findIndex(({ impressions }) => impressions > 0);
  const figures = METRICS.map((metric) => new Figures(days.slice(Math.max(first, 0)), metric, last));
  const left = known && dropsAmong(figures, known);
  if (left?.drops.length) return left;
  const anew = dropsAmong(figures, null);
  // What would be found anew isn't over, and of what a missing day hides nobody can tell.
  return known && !left && !anew?.drops.length ? null : anew;
}

function dropsAmong(figures: readonly Figures[], known: Drops | null): Drops | null {
  const [clicks] = figures as [Figures, Figures];
  const usualClicks = clicks.lately(FEW_DAYS);
  if (usualClicks === null) return null;
  const isSmall = known ? known.days === FORTNIGHT : median(usualClicks) < TELLING_CLICKS;
  const areClicksLow = (length: number) =>
    known
      ? !!lastingDrop(clicks, length)
      : clicks.total(length)! < WELL_BELOW * median(clicks.lately(length)!);
  const dropsIn = (length: number): Drops | null => {
    const drops = figures.map((each) => {
      const found = drop(each, length);
      if (!known) return found;
      // What the drop isn't about doesn't have to be known to tell that it is over.
      return found || (known.drops.some(({ metric }) => metric === each.metric) && lastingDrop(each, length));
    });
    if (drops.includes(null)) return null;
    // Programs that read results bring impressions and take them again. People who no longer find a site don't click either.
    const isTold = (found: Drop) => found.metric === 'clicks' || hasCeased(found) || areClicksLow(length);
    return { days: length, drops: drops.filter((found) => !!found).filter(isTold) };
  };
  const latest = dropsIn(isSmall ? FORTNIGHT : FEW_DAYS);
  if (isSmall || latest?.drops.length !== 0) return latest;
  // What three days can't tell from chance, a fortnight may: half the clicks of a site that has a dozen a day.
  return known ? dropsIn(WEEK) : (dropsIn(FORTNIGHT) ?? latest);
}

/** False when the figure is about what it usually is, and null when there is too little to compare with. */
function drop(figures: Figures, length: number): Drop | false | null {
  const { metric, last } = figures;
  const latest = figures.total(length);
  const lately = figures.lately(length);
  if (latest === null || lately === null) return null;
  const season = seasonOf(figures, length, last);
  const overYear = Math.max(median(figures.inYear(length)), inSeason(figures, length));
  const usual = Math.min(median(lately), overYear) * season;
  const spreads = MORE_THAN_CHANCE[hasCeased({ latest, usual }) ? 'clicks' : metric];
  const isMoreThanChance =
    usual - latest > Math.hypot(spreads * Math.sqrt(usual), RESTLESSNESS[metric] * usual) &&
    // Some weeks are always low.
    latest < Math.min(...lately);
  if (latest > WELL_BELOW * usual || !isMoreThanChance) return false;
  return { metric, latest, usual: Math.round(usual), ...(season < 1 && { isSeasonal: true }) };
}

function hasCeased({ latest, usual }: Pick<Drop, 'latest' | 'usual'>): boolean {
  return latest <= NEXT_TO_NONE * usual;
}

function lastingDrop(figures: Figures, length: number): Drop | false | null {
  const latest = figures.total(length);
  const year = figures.inYear(length);
  if (latest === null || year.length === 0) return null;
  const usual = Math.round(quantile(year, OF_THE_YEAR));
  return latest < BACK_TO_USUAL * usual && { metric: figures.metric, latest, usual, isLasting: true };
}

/** What each of the weeks around these brought a year before. The whole year says little of a business with one season. */
function inSeason(figures: Figures, length: number): number {
  const totals = WEEKS_OF_SEASON.map((weeks) => figures.total(length, WEEK * weeks));
  const known = totals.filter((total) => total !== null);
  return known.length < KNOWN * totals.length ? 0 : Math.min(...known);
}

/** How much of the usual the same days had a year before. Busier ones are nothing that a site can be held to. */
function seasonOf(figures: Figures, length: number, last: string): number {
  // The same weekdays a year before, and the same date, by which the days around Christmas go.
  const shares = [YEAR_OF_WEEKS, daysSinceLastYears(last)].flatMap((back) => {
    const then = figures.total(length, back);
    const lately = figures.lately(length, back);
    return then === null || lately === null || median(lately) === 0 ? [] : then / median(lately);
  });
  if (shares.length === 0) {
    return datesBetween(addDays(last, 1 - length), last).some(isAroundChristmas) ? LEFT_AT_CHRISTMAS : 1;
  }
  return Math.min(1, ...shares);
}

/** One figure of a site's days, counted back from the latest. */
class Figures {
  readonly metric: Metric;
  readonly last: string;
  readonly #byDaysBack: (number | undefined)[] = [];

  constructor(days: readonly PropertyDay[], metric: Metric, last: string) {
    this.metric = metric;
    this.last = last;
    for (const day of days) this.#byDaysBack[dayNumber(last) - dayNumber(day.date)] = day[metric];
  }

  /** The sum of so many days up to one some days back. Null where one of them isn't known. */
  total(length: number, back = 0): number | null {
    let total = 0;
    for (let day = back; day < back + length; day += 1) {
      const figure = this.#byDaysBack[day];
      if (figure === undefined) return null;
      total += figure;
    }
    return total;
  }

  /** The same weekdays of the weeks before. Null where too few are known. */
  lately(length: number, back = 0): number[] | null {
    const { known, count } = this.#before(length, WEEKS_LATELY, back);
    return known.length < KNOWN * count ? null : known;
  }

  inYear(length: number): number[] {
    return this.#before(length, WEEKS_OF_A_YEAR, 0).known;
  }

  #before(length: number, weeks: number, back: number): { known: number[]; count: number } {
    const step = WEEK * Math.ceil(length / WEEK);
    const count = (WEEK * weeks) / step;
    const totals = Array.from({ length: count }, (_, index) => this.total(length, back + step * (index + 1)));
    return { known: totals.filter((total) => total !== null), count };
  }
}

function median(figures: readonly number[]): number {
  return quantile(figures, 0.5);
}

function quantile(figures: readonly number[], share: number): number {
  const sorted = figures.toSorted((a, b) => a - b);
  const place = share * (sorted.length - 1);
  const below = sorted[Math.floor(place)]!;
  return below + (place % 1) * (sorted[Math.ceil(place)]! - below);
}
