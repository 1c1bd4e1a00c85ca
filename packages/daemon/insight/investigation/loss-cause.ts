import type { SearchAutopsy } from '#shared/search/investigation.ts';
import type { SearchMovement } from '#shared/search/search-changes.ts';
import { type Counts, isByChance, isUsual, type Season, timesBySeason } from '../usual-change.ts';
import { demandOrChoice, type SearchedClicks } from './demand-or-choice.ts';
import { type ComparedFigures, searchAutopsy } from './search-autopsy.ts';

/** What cost the clicks. */
export type Cause =
  'not shown' | 'hardly shown' | 'chance' | 'first Christmas' | 'position' | 'choice' | 'demand' | 'unclear';

export type Finding = Omit<SearchAutopsy, 'next'>;

/** What is known of a page besides its figures. */
interface PageSituation {
  /** The searches that lost it most clicks, most first. */
  queries: readonly SearchMovement[];
  /** What cost its site the clicks. */
  siteCause: Cause | null;
  /** What the time of the year does to its clicks. */
  season: Season;
  /** Whether nobody saw it in Google in the latest week. */
  isMissed: boolean;
  /** The length of the periods. */
  days: number;
}

type Compared = NonNullable<ComparedFigures>;

/** A place worse by less than this comes and goes by itself. */
const WORSE_POSITION = 1;
const CLEARLY_WORSE = 2;
/** The share that is left of what has dropped out of Google, and from how many clicks that can be told. */
const HARDLY_ANY = 1 / 4;
const TELLING_CLICKS = 5;
/** Of many searches one often loses much by chance, but hardly ever so large a share of all clicks. */
const TELLING_SHARE = 0.15;

/** Whether something happened that neither chance nor the season bring. */
export function hasReason(cause: Cause | null | undefined): boolean {
  return Boolean(cause) && cause !== 'chance' && cause !== 'first Christmas';
}

/**
 * What cost a site its clicks. Its place is that of the search that lost most: the average of all falls as soon as a site
 * is found for new searches too.
 */
export function siteCause(
  finding: Finding,
  site: ComparedFigures,
  worst: SearchMovement | undefined,
  season: Season,
  compare: () => { all: SearchedClicks; others: SearchedClicks },
): Cause | null {
  // One that was never clicked has no clicks to lose, and can vanish all the same.
  if (finding.state === 'no_decline' && site?.current.impressions === 0) return 'not shown';
  return causeOf(finding, site, worst, { season, canBeOut: true }, () => {
    const { all, others } = compare();
    return demandOrChoice(all) ?? (demandOrChoice(others) === 'choice' ? 'choice' : null);
  });
}

/** What cost a page its clicks. One whose season is over is still shown now and then, unlike one that dropped out. */
export function pageCause(page: Compared, known: PageSituation): Cause | null {
  const { queries, siteCause, season, isMissed, days } = known;
  const finding = searchAutopsy(page, false);
  const usualWeek = (7 / days) * page.previous.clicks * leftBySeason(page, season);
  if (isMissed && usualWeek >= TELLING_CLICKS) return 'hardly shown';
  const canBeOut = isMissed || siteCause === 'hardly shown';
  const cause = causeOf(finding, page, queries[0], { season, canBeOut }, () =>
    demandOrChoice({ ...page, searches: queries, times: 1 }),
  );
  // Where the whole site is chosen less often, so is such a page, though it may be too small to tell by itself.
  const isChosenLess = siteCause === 'choice' && finding.factors[0]?.metric === 'ctrPercent';
  return isChosenLess && (!hasReason(cause) || cause === 'unclear') ? 'choice' : cause;
}

/** The place comes first, as a result further down is also chosen less often. */
function causeOf(
  { state, factors }: Finding,
  compared: ComparedFigures,
  worst: SearchMovement | undefined,
  { season, canBeOut }: { season: Season; canBeOut: boolean },
  otherCause: () => 'demand' | 'choice' | null,
): Cause | null {
  if (state !== 'decline' || compared === null) return null;
  if (factors.length === 1) return 'not shown';
  const places = placesLost(worst ?? compared);
  // Where none of its searches is left, the place is only how far programs read on.
  const isOut = canBeOut && (worst === undefined || places === 0);
  if (isOut && isHardlyShown(compared, season)) return 'hardly shown';
  const clicks = countsOf(compared);
  if (isUsual(clicks, season) && !(worst && hasSunk(worst, compared, season))) {
    return season.yearBefore || isByChance(clicks) ? 'chance' : 'first Christmas';
  }
  if (places > 0) return 'position';
  return otherCause() ?? 'unclear';
}

/** Whether a search fell and lost so much that this tells by itself, though chance can bring the loss of all together. */
function hasSunk(search: SearchMovement, all: Compared, season: Season): boolean {
  return (
    placesLost(search) > 0 &&
    -search.clicksChange >= TELLING_SHARE * all.previous.clicks &&
    !isUsual(countsOf(search), season)
  );
}

/**
 * By both, as impressions alone also fall when programs stop reading the results. As a season ends, little is left of them
 * each year.
 */
function isHardlyShown({ previous, current }: Compared, season: Season): boolean {
  const hardlyAny = HARDLY_ANY * leftBySeason({ previous, current }, season);
  return (
    previous.clicks >= TELLING_CLICKS &&
    current.impressions <= hardlyAny * previous.impressions &&
    current.clicks <= hardlyAny * previous.clicks
  );
}

/** The share of its clicks that the season leaves. The holidays alone never leave hardly any. */
function leftBySeason(compared: Compared, season: Season): number {
  return Math.min(1, timesBySeason(countsOf(compared), { ...season, isChristmas: false }));
}

/**
 * By how many places it fell, as far as that can have cost the clicks. Twice as far down about half as many people click,
 * and a fall of less than two places counts only where that explains half of the loss or more.
 */
export function placesLost({ previous, current }: Compared): number {
  if (previous.position === null || current.position === null) return 0;
  const lost = current.position - previous.position;
  const further = current.position / previous.position;
  const isCause = lost >= WORSE_POSITION && further ** 2 * current.clicks >= previous.clicks;
  return isCause || lost >= CLEARLY_WORSE ? lost : 0;
}

export function countsOf({ previous, current }: Compared): Counts {
  return { previous: previous.clicks, current: current.clicks };
}
