import { cutText } from '#shared/cut-text.ts';
import { plainDate } from '#shared/plain-date.ts';
import type { PairedQuery, RouteFreeze } from '#shared/search/investigation.ts';
import type { SearchMovement } from '#shared/search/search-changes.ts';
import { pageName } from '../../sites/page-name.ts';
import { type Cause, hasReason, placesLost } from './loss-cause.ts';
import { lossFactors } from './search-autopsy.ts';

const LONGEST_QUERY = 80;

/**
 * What to do about the whole site, with the search that cost it most where that fell. `instead` is what to do where nothing
 * has a reason, in place of nothing.
 */
export function siteAdvice(
  cause: Cause | null,
  worst: SearchMovement | undefined,
  instead: string | null,
): string {
  return cause === 'position' && worst
    ? `See which pages rank above the site for ${quoted(worst)} now: it stands lower than before.`
    : adviceOn(cause, instead);
}

/** What to do about one page, with the search that cost it most. */
export function pageAdvice(
  cause: Cause | null,
  queries: readonly PairedQuery[],
  instead: string | null,
): string {
  if (cause === 'hardly shown') {
    return 'Check that Google can reach and list the page: it hardly shows it any more.';
  }
  const worst = worstBy(cause, queries);
  if (!worst) return adviceOn(cause, instead);
  const query = quoted(worst);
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
      return adviceOn(cause, instead);
  }
}

export function frozenAdvice({ until }: RouteFreeze): string {
  return until
    ? `Leave the page as it is until ${plainDate(until)}, while a release is measured.`
    : 'Leave the page as it is until the freeze of its release is lifted.';
}

function quoted({ key }: SearchMovement): string {
  return `“${cutText(key, LONGEST_QUERY)}”`;
}

/** The search that lost most clicks by the page's cause: another can have lost more by something else. */
function worstBy(cause: Cause | null, queries: readonly PairedQuery[]): PairedQuery | undefined {
  if (cause !== 'choice' && cause !== 'demand') return queries[0];
  const metric = cause === 'choice' ? 'ctrPercent' : 'impressions';
  return queries.find(
    (query) => placesLost(query) === 0 && lossFactors(query.previous, query.current)[0]!.metric === metric,
  );
}

function adviceOn(cause: Cause | null, instead: string | null): string {
  if (instead !== null && !hasReason(cause)) return instead;
  return cause === null ? 'No clicks were lost, so there is nothing to explain.' : ADVICE[cause];
}

const ADVICE: Readonly<Record<Cause, string>> = {
  'not shown': 'Check that Google can reach and list the pages: it showed none of them.',
  'hardly shown': 'Check that Google can reach and list the pages: it hardly shows them any more.',
  chance:
    'Such a loss can happen by chance or with the season. Change nothing because of it, unless a longer or shorter period shows a clear fall.',
  'first Christmas':
    'Around Christmas most sites lose clicks, so change nothing because of it yet. If Google has the searches of last year, they load by themselves and show whether as many clicks were lost then.',
  position:
    'Find the searches that rank lower than before: further down, fewer people see and choose a result.',
  choice:
    'Compare titles and descriptions with the results beside them: searchers saw them and chose others.',
  demand:
    'Check whether fewer people search, or Google shows the site to fewer of them: the results that bring most clicks were shown less often.',
  unclear: 'No one cause stands out: see which searches lost most clicks before you change anything.',
};
