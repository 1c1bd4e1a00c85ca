import { cutText } from '#shared/cut-text.ts';
import { plainDate } from '#shared/plain-date.ts';
import type { InvestigationPage, RouteFreeze, SearchAutopsy } from '#shared/search/investigation.ts';
import type { SearchMovement } from '#shared/search/search-changes.ts';
import { pageName } from '../page-name.ts';
import { isByChance, ROOTS_OF_ONE, ROOTS_OF_THE_WORST } from '../usual-change.ts';
import { type ComparedFigures, lossFactors } from './search-autopsy.ts';

type Finding = Omit<SearchAutopsy, 'next'>;

/** A place worse by less than this comes and goes by itself. */
const WORSE_POSITION = 1;
const CLEARLY_WORSE = 2;
const LONGEST_QUERY = 80;

/** What cost the clicks. */
type Cause = 'not shown' | 'chance' | 'chance or position' | 'position' | 'choice' | 'demand';

/** What to look at first where a site lost clicks, by the search that cost it most. */
export function siteAdvice(
  finding: Finding,
  site: ComparedFigures,
  worst: SearchMovement | undefined,
  through: string,
): string {
  return adviceOn(finding, causeOf(finding, site, worst, ROOTS_OF_ONE), through);
}

/** The same for one page, whatever holds it. */
export function pageAutopsyAdvice(finding: Finding, page: LosingPage, through: string): string {
  return adviceOn(finding, causeOf(finding, page, page.queries[0], ROOTS_OF_THE_WORST), through);
}

type LosingPage = Pick<InvestigationPage, 'previous' | 'current' | 'queries'>;

/** What to do about one page, with the search that cost it most. */
export function pageAdvice(
  { freeze, autopsy, ...page }: LosingPage & { freeze: RouteFreeze; autopsy: Finding },
  through: string,
): string {
  if (freeze.active) {
    return freeze.until
      ? `Leave the page as it is until ${plainDate(freeze.until)}, while a release is measured.`
      : 'Leave the page as it is until the freeze of its release is lifted.';
  }
  const [worst] = page.queries;
  const cause = causeOf(autopsy, page, worst, ROOTS_OF_THE_WORST);
  if (!worst || cause === null || cause === 'not shown' || cause === 'chance') {
    return adviceOn(autopsy, cause, through);
  }
  const query = `“${cutText(worst.key, LONGEST_QUERY)}”`;
  switch (cause) {
    case 'position': {
      const rival = worst.competing.find(({ clicks }) => clicks > worst.current.clicks);
      return rival
        ? `Decide which page should answer ${query}: more people reach ${pageName(rival.url)} by it now than this one.`
        : `See which pages rank above this one for ${query} now: it stands lower than before.`;
    }
    case 'chance or position':
      return `So small a loss can happen by chance, but the page stands lower for ${query} than before: see which pages rank above it now.`;
    case 'choice':
      return `Compare the page's title and the results beside it for ${query}: Google showed the page, but fewer people chose it.`;
    case 'demand':
      return `Check whether fewer people search for ${query}: the page holds its place, but was shown less often.`;
  }
}

function adviceOn({ state }: Finding, cause: Cause | null, through: string): string {
  switch (state) {
    case 'incomplete':
      return 'Collect the days that are missing before comparing the periods.';
    case 'stale':
      return `Find out why no searches have come in since ${plainDate(through)}.`;
    case 'no_decline':
      return 'No clicks were lost, so there is nothing to explain.';
    case 'decline':
      return ADVICE[cause!];
  }
}

const ADVICE: Readonly<Record<Cause, string>> = {
  'not shown': 'Check that Google can reach and list the pages: it showed none of them.',
  chance:
    'So small a loss can happen by chance. Change nothing, unless the latest days alone show a clear fall.',
  'chance or position':
    'So small a loss can happen by chance, but the site stands lower than before: find the searches that rank lower.',
  position:
    'Find the searches that rank lower than before: further down, fewer people see and choose a result.',
  choice:
    'Compare titles and descriptions with the results beside them: searchers saw them and chose others.',
  demand: 'Check whether fewer people search: Google showed the site less often, at about the same place.',
};

/**
 * The place comes first, as a result further down is also chosen less often. It is that of the search that lost most:
 * the average of all falls as soon as a site is found for new searches too.
 */
function causeOf(
  { state, factors }: Finding,
  compared: ComparedFigures,
  worst: SearchMovement | undefined,
  roots: number,
): Cause | null {
  if (state !== 'decline' || compared === null) return null;
  if (factors.length === 1) return 'not shown';
  const places = placesLost(worst ?? compared);
  if (isSmall(compared, roots)) return places >= CLEARLY_WORSE ? 'chance or position' : 'chance';
  if (places > 0) return 'position';
  const [leading] = worst && !isSmall(worst, roots) ? lossFactors(worst.previous, worst.current) : factors;
  return leading!.metric === 'ctrPercent' ? 'choice' : 'demand';
}

function isSmall({ previous, current }: NonNullable<ComparedFigures>, roots: number): boolean {
  return isByChance({ previous: previous.clicks, current: current.clicks }, roots);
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
