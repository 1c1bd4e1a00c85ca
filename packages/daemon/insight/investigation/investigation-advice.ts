import { cutText } from '#shared/cut-text.ts';
import { plainDate } from '#shared/plain-date.ts';
import type { InvestigationPage, RouteFreeze, SearchAutopsy } from '#shared/search/investigation.ts';
import type { SearchMovement } from '#shared/search/search-changes.ts';
import { pageName } from '../../sites/page-name.ts';
import type { StillLow } from '../still-low.ts';
import { isByChance, isUsual, type Season, timesBySeason } from '../usual-change.ts';
import { demandOrChoice, type SearchedClicks } from './demand-or-choice.ts';
import { type ComparedFigures, lossFactors } from './search-autopsy.ts';

type Finding = Omit<SearchAutopsy, 'next'>;

/** A place worse by less than this comes and goes by itself. */
const WORSE_POSITION = 1;
const CLEARLY_WORSE = 2;
const LONGEST_QUERY = 80;
/** The share that is left of what has dropped out of Google, and from how many clicks that can be told. */
const HARDLY_ANY = 1 / 4;
const TELLING_CLICKS = 5;

/** What is known of the periods besides their figures. */
export interface Situation {
  /** The next step by the site's totals alone. Where these are out of date or have gaps, it comes first. */
  totalsStep: string | null;
  /** What to say where the site has lost what isn't back. */
  stillLow: StillLow | null;
  /** What the time of the year does to the site's clicks between them. */
  season: Season;
}

/** What is known of a page besides: what cost its site the clicks. */
export interface PageSituation extends Situation {
  siteCause: Cause | null;
}

/** What cost the clicks. */
export type Cause =
  'not shown' | 'hardly shown' | 'chance' | 'first Christmas' | 'position' | 'choice' | 'demand' | 'unclear';

/** Whether nobody need have done anything. */
export function isExcused(cause: Cause | null): boolean {
  return cause === 'chance' || cause === 'first Christmas';
}

/**
 * What cost a site its clicks. Its place is that of the search that lost most: the average of all falls as soon as a site
 * is found for new searches too.
 */
export function siteCause(
  finding: Finding,
  site: ComparedFigures,
  worst: SearchMovement | undefined,
  { season }: Situation,
  compare: () => { all: SearchedClicks; others: SearchedClicks },
): Cause | null {
  // One that was never clicked has no clicks to lose, and can vanish all the same.
  if (finding.state === 'no_decline' && site?.current.impressions === 0) return 'not shown';
  return causeOf(finding, site, worst, season, () => {
    const { all, others } = compare();
    return demandOrChoice(all) ?? (demandOrChoice(others) === 'choice' ? 'choice' : null);
  });
}

/** What to look at first for one page, whatever holds it. */
export function pageAutopsyAdvice(finding: Finding, page: LosingPage, known: PageSituation): string {
  return adviceOn(finding, pageCause(finding, page, known), known);
}

type LosingPage = Pick<InvestigationPage, 'previous' | 'current' | 'queries'>;

/** What to do about one page, with the search that cost it most. */
export function pageAdvice(
  { freeze, autopsy, ...page }: LosingPage & { freeze: RouteFreeze; autopsy: Finding },
  known: PageSituation,
): string {
  if (freeze.active) {
    return freeze.until
      ? `Leave the page as it is until ${plainDate(freeze.until)}, while a release is measured.`
      : 'Leave the page as it is until the freeze of its release is lifted.';
  }
  const cause = pageCause(autopsy, page, known);
  const worst = worstBy(cause, page.queries);
  if (!worst) return adviceOn(autopsy, cause, known);
  const query = `“${cutText(worst.key, LONGEST_QUERY)}”`;
  switch (cause) {
    case 'position': {
      const rival = worst.competing.find(({ clicks }) => clicks > worst.current.clicks);
      return rival
        ? `Decide which page should answer ${query}: more people reach ${pageName(rival.url)} by it now than this one.`
        : `See which pages rank above this one for ${query} now: it stands lower than before.`;
    }
    case 'choice':
      return `Compare the page's title and the results beside it for ${query}: Google showed the page, but fewer people chose it.`;
    case 'demand':
      return `Check whether fewer people search for ${query}, or Google shows the page to fewer of them: it holds its place, but was shown less often.`;
    default:
      return adviceOn(autopsy, cause, known);
  }
}

/** The search that lost most clicks by the page's cause: another can have lost more by something else. */
function worstBy(
  cause: Cause | null,
  queries: LosingPage['queries'],
): LosingPage['queries'][number] | undefined {
  if (cause !== 'choice' && cause !== 'demand') return queries[0];
  const metric = cause === 'choice' ? 'ctrPercent' : 'impressions';
  return queries.find(
    (query) => placesLost(query) === 0 && lossFactors(query.previous, query.current)[0]!.metric === metric,
  );
}

/** What to look at first. */
export function adviceOn(
  { state }: Finding,
  cause: Cause | null,
  { totalsStep, stillLow }: Situation,
): string {
  switch (state) {
    case 'incomplete':
    case 'stale':
      return totalsStep!;
    case 'no_decline':
    case 'decline':
      if (stillLow && (cause === null || isExcused(cause))) return stillLow.next;
      return cause === null ? 'No clicks were lost, so there is nothing to explain.' : ADVICE[cause];
  }
}

const ADVICE: Readonly<Record<Cause, string>> = {
  'not shown': 'Check that Google can reach and list the pages: it showed none of them.',
  'hardly shown': 'Check that Google can reach and list the pages: it hardly shows them any more.',
  chance:
    'Such a loss can happen by chance or with the season. Change nothing, unless a longer or shorter period shows a clear fall.',
  'first Christmas':
    "Around Christmas most sites lose clicks, so change nothing yet. Load 16 months of searches if you haven't: where Google has last year's, they show whether it was as many then.",
  position:
    'Find the searches that rank lower than before: further down, fewer people see and choose a result.',
  choice:
    'Compare titles and descriptions with the results beside them: searchers saw them and chose others.',
  demand:
    'Check whether fewer people search, or Google shows the site to fewer of them: the results that bring most clicks were shown less often.',
  unclear: 'No one cause stands out: see which searches lost most clicks before you change anything.',
};

function pageCause(finding: Finding, page: LosingPage, { siteCause, season }: PageSituation): Cause | null {
  const cause = causeOf(finding, page, page.queries[0], season, () =>
    demandOrChoice({ ...page, searches: page.queries, times: 1 }),
  );
  // Where the whole site is chosen less often, so is such a page, though it may be too small to tell by itself.
  const isChosenLess = siteCause === 'choice' && finding.factors[0]?.metric === 'ctrPercent';
  return isChosenLess && (isExcused(cause) || cause === 'unclear') ? 'choice' : cause;
}

/** The place comes first, as a result further down is also chosen less often. */
function causeOf(
  { state, factors }: Finding,
  compared: ComparedFigures,
  worst: SearchMovement | undefined,
  season: Season,
  otherCause: () => 'demand' | 'choice' | null,
): Cause | null {
  if (state !== 'decline' || compared === null) return null;
  if (factors.length === 1) return 'not shown';
  const places = placesLost(worst ?? compared);
  if (places === 0 && isHardlyShown(compared, season)) return 'hardly shown';
  const clicks = { previous: compared.previous.clicks, current: compared.current.clicks };
  if (isUsual(clicks, season)) return season.yearBefore || isByChance(clicks) ? 'chance' : 'first Christmas';
  if (places > 0) return 'position';
  return otherCause() ?? 'unclear';
}

/**
 * By both, as impressions alone also fall when programs stop reading the results. As a season ends, little is left of them
 * each year.
 */
function isHardlyShown({ previous, current }: NonNullable<ComparedFigures>, season: Season): boolean {
  const clicks = { previous: previous.clicks, current: current.clicks };
  // The holidays alone leave more than this.
  const hardlyAny = HARDLY_ANY * Math.min(1, timesBySeason(clicks, { ...season, isChristmas: false }));
  return (
    previous.clicks >= TELLING_CLICKS &&
    current.impressions <= hardlyAny * previous.impressions &&
    current.clicks <= hardlyAny * previous.clicks
  );
}

/**
 * By how many places it fell, as far as that can have cost the clicks. Twice as far down about half as many people click,
 * and a fall of less than two places counts only where that explains half of the loss or more.
 */
function placesLost({ previous, current }: NonNullable<ComparedFigures>): number {
  if (previous.position === null || current.position === null) return 0;
  const lost = current.position - previous.position;
  const further = current.position / previous.position;
  const isCause = lost >= WORSE_POSITION && further ** 2 * current.clicks >= previous.clicks;
  return isCause || lost >= CLEARLY_WORSE ? lost : 0;
}
