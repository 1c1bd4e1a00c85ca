import type { Compared, SearchMovement } from '#shared/search/search-changes.ts';
import { type Counts, isByChance, isUsual, type Season, timesBySeason } from '../usual-change.ts';

/** What cost the clicks. */
export type Cause =
  'not shown' | 'hardly shown' | 'chance' | 'first Christmas' | 'position' | 'choice' | 'demand' | 'unclear';

/** A site or a page in two periods, with what tells why it lost clicks. */
interface Loss extends Compared {
  /** The search that lost most. The average place of all falls as soon as new searches lead to it too. */
  worst: SearchMovement | undefined;
  season: Season;
  /** Whether Google has all but dropped it. */
  isOut: boolean;
  /** Asked last, as it takes longest. */
  demandOrChoice(): 'demand' | 'choice' | null;
}

/** A place worse by less than this comes and goes by itself. */
const WORSE_POSITION = 1;
const CLEARLY_WORSE = 2;
/** The share that is left of what has dropped out of Google, and from how many clicks that can be told. */
const HARDLY_ANY = 1 / 4;
export const TELLING_CLICKS = 5;
/** Of many searches one often loses much by chance, but hardly ever so large a share of all clicks. */
const TELLING_SHARE = 0.15;

/** Whether something happened that neither chance nor the season bring. */
export function hasReason(cause: Cause | null | undefined): boolean {
  return Boolean(cause) && cause !== 'chance' && cause !== 'first Christmas';
}

/** Whether Google showed it less often, as it also does where a site moved to another address. */
export function isLessShown(cause: Cause | null): boolean {
  return cause === 'not shown' || cause === 'hardly shown' || cause === 'demand';
}

/** What cost a site or a page its clicks. Null where it lost none. */
export function lossCause(loss: Loss): Cause | null {
  const { previous, current, worst, season } = loss;
  // What was never clicked has no clicks to lose, and can vanish all the same.
  if (current.impressions === 0) return 'not shown';
  if (loss.isOut) return 'hardly shown';
  if (current.clicks >= previous.clicks) return null;
  const clicks = countsOf(loss);
  if (isUsual(clicks, season) && !(worst && hasSunk(worst, loss))) {
    return season.yearBefore || isByChance(clicks) ? 'chance' : 'first Christmas';
  }
  // The place comes first, as a result further down is also chosen less often.
  if (placesLost(worst ?? loss) > 0) return 'position';
  return loss.demandOrChoice() ?? 'unclear';
}

/** Whether a search fell and lost so much that this tells by itself, though chance can bring the loss of all together. */
function hasSunk(search: SearchMovement, { previous, season }: Loss): boolean {
  return (
    placesLost(search) > 0 &&
    -search.clicksChange >= TELLING_SHARE * previous.clicks &&
    !isUsual(countsOf(search), season)
  );
}

/**
 * By both, as impressions alone also fall when programs stop reading the results. As a season ends, little is left of them
 * each year.
 */
export function isHardlyShown({ previous, current }: Compared, season: Season): boolean {
  const hardlyAny = HARDLY_ANY * leftBySeason({ previous, current }, season);
  return (
    previous.clicks >= TELLING_CLICKS &&
    current.impressions <= hardlyAny * previous.impressions &&
    current.clicks <= hardlyAny * previous.clicks
  );
}

/** The share of its clicks that the season leaves. The holidays alone never leave hardly any. */
export function leftBySeason(compared: Compared, season: Season): number {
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

function countsOf({ previous, current }: Compared): Counts {
  return { previous: previous.clicks, current: current.clicks };
}
