import { cutText } from '#shared/cut-text.ts';
import { plainDate } from '#shared/plain-date.ts';
import type { InvestigationPage, RouteFreeze, SearchAutopsy } from '#shared/search/investigation.ts';
import type { SearchMovement } from '#shared/search/search-changes.ts';
import { FELL_BEFORE } from '../fell-before.ts';
import { pageName } from '../page-name.ts';
import { isByChance, ROOTS_OF_ONE, ROOTS_OF_THE_WORST } from '../usual-change.ts';
import { type ComparedFigures, lossFactors } from './search-autopsy.ts';

type Finding = Omit<SearchAutopsy, 'next'>;

/** A place worse by less than this comes and goes by itself. */
const WORSE_POSITION = 1;
const CLEARLY_WORSE = 2;
const LONGEST_QUERY = 80;
/** The share that is left of what has dropped out of Google, and from how many impressions that can be told. */
const HARDLY_ANY = 1 / 4;
const TELLING_IMPRESSIONS = 50;
/** So many times as many impressions are made by programs that read results, and hide how many people saw it. */
const MANY_MORE = 1.5;
/** Google tries out other results beside a page, so that the share of those who choose it is never quite the same. */
const DRIFT_OF_RATES = 0.07;

/** What is known of the periods besides their figures. */
export interface Situation {
  /** The latest final day. */
  through: string;
  /** Whether the clicks had fallen before them already. */
  fellBefore: boolean;
}

/** What cost the clicks. */
type Cause =
  | 'not shown'
  | 'hardly shown'
  | 'chance'
  | 'chance or position'
  | 'position'
  | 'choice'
  | 'demand'
  | 'unclear';

/** What to look at first where a site lost clicks, by the search that cost it most. */
export function siteAdvice(
  finding: Finding,
  site: ComparedFigures,
  worst: SearchMovement | undefined,
  known: Situation,
): string {
  return adviceOn(finding, causeOf(finding, site, worst, ROOTS_OF_ONE), known);
}

/** The same for one page, whatever holds it. */
export function pageAutopsyAdvice(finding: Finding, page: LosingPage, known: Situation): string {
  return adviceOn(finding, causeOf(finding, page, page.queries[0], ROOTS_OF_THE_WORST), known);
}

type LosingPage = Pick<InvestigationPage, 'previous' | 'current' | 'queries'>;

/** What to do about one page, with the search that cost it most. */
export function pageAdvice(
  { freeze, autopsy, ...page }: LosingPage & { freeze: RouteFreeze; autopsy: Finding },
  known: Situation,
): string {
  if (freeze.active) {
    return freeze.until
      ? `Leave the page as it is until ${plainDate(freeze.until)}, while a release is measured.`
      : 'Leave the page as it is until the freeze of its release is lifted.';
  }
  const [worst] = page.queries;
  const cause = causeOf(autopsy, page, worst, ROOTS_OF_THE_WORST);
  if (!worst) return adviceOn(autopsy, cause, known);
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
    default:
      return adviceOn(autopsy, cause, known);
  }
}

function adviceOn({ state }: Finding, cause: Cause | null, { through, fellBefore }: Situation): string {
  switch (state) {
    case 'incomplete':
      return 'Collect the days that are missing before comparing the periods.';
    case 'stale':
      return `Find out why no searches have come in since ${plainDate(through)}.`;
    case 'no_decline':
      return fellBefore ? FELL_BEFORE : 'No clicks were lost, so there is nothing to explain.';
    case 'decline':
      return fellBefore && cause === 'chance' ? FELL_BEFORE : ADVICE[cause!];
  }
}

const ADVICE: Readonly<Record<Cause, string>> = {
  'not shown': 'Check that Google can reach and list the pages: it showed none of them.',
  'hardly shown': 'Check that Google can reach and list the pages: it hardly shows them any more.',
  chance:
    'So small a loss can happen by chance. Change nothing, unless the latest days alone show a clear fall.',
  'chance or position':
    'So small a loss can happen by chance, but the site stands lower than before: find the searches that rank lower.',
  position:
    'Find the searches that rank lower than before: further down, fewer people see and choose a result.',
  choice:
    'Compare titles and descriptions with the results beside them: searchers saw them and chose others.',
  demand: 'Check whether fewer people search: Google showed the site less often, at about the same place.',
  unclear: 'No one cause stands out: see which searches lost most clicks before you change anything.',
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
  if (places === 0 && isHardlyShown(compared)) return 'hardly shown';
  if (isSmall(compared, roots)) return places >= CLEARLY_WORSE ? 'chance or position' : 'chance';
  if (places > 0) return 'position';
  // That search tells more than all together, whose impressions come and go with the programs that read results.
  for (const figures of worst && !isSmall(worst, roots) ? [worst, compared] : [compared]) {
    if (lossFactors(figures.previous, figures.current)[0]!.metric === 'impressions') return 'demand';
    if (isChosenLess(figures)) return 'choice';
  }
  return 'unclear';
}

/** Whether it has fewer clicks than as many impressions brought before. */
function isChosenLess({ previous, current }: NonNullable<ComparedFigures>): boolean {
  const shown = current.impressions / previous.impressions;
  const expected = previous.clicks * Math.min(1, shown);
  return (
    shown <= MANY_MORE &&
    current.clicks < expected &&
    !isByChance({ previous: expected, current: current.clicks }, ROOTS_OF_THE_WORST, DRIFT_OF_RATES)
  );
}

/** By both, as impressions alone also fall when programs stop reading the results. */
function isHardlyShown({ previous, current }: NonNullable<ComparedFigures>): boolean {
  return (
    previous.impressions >= TELLING_IMPRESSIONS &&
    current.impressions <= HARDLY_ANY * previous.impressions &&
    current.clicks <= HARDLY_ANY * previous.clicks
  );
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
