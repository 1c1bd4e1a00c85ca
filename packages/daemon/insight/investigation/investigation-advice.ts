import { cutText } from '#shared/cut-text.ts';
import { plainDate } from '#shared/plain-date.ts';
import type { InvestigationPage, RouteFreeze, SearchAutopsy } from '#shared/search/investigation.ts';
import { pageName } from '../page-name.ts';

type Finding = Omit<SearchAutopsy, 'next'>;

/** A place worse by less than this comes and goes by itself. */
const WORSE_POSITION = 1;
const LONGEST_QUERY = 80;

/** What to look at first, by what cost the clicks. */
export function autopsyAdvice({ state, factors, positionChange }: Finding, through: string): string {
  switch (state) {
    case 'incomplete':
      return 'Collect the days that are missing before comparing the periods.';
    case 'stale':
      return `Find out why no searches have come in since ${plainDate(through)}.`;
    case 'no_decline':
      return 'No clicks were lost, so there is nothing to explain.';
    case 'decline':
      if (factors.length === 1)
        return 'Check that Google can reach and list the pages: it showed none of them.';
      if (factors[0]!.metric === 'ctrPercent') {
        return 'Compare titles and descriptions with the results beside them: searchers saw them and chose others.';
      }
      return positionChange !== null && positionChange >= WORSE_POSITION
        ? 'Find the searches that rank lower than before: Google showed the site less often, and further down.'
        : 'Check whether fewer people search: Google showed the site less often, at about the same place.';
  }
}

/** The same for one page, by the search that cost it most. */
export function pageAdvice(
  {
    freeze,
    queries,
    autopsy,
  }: { freeze: RouteFreeze; autopsy: Finding } & Pick<InvestigationPage, 'queries'>,
  through: string,
): string {
  if (freeze.active) {
    return freeze.until
      ? `Leave the page as it is until ${plainDate(freeze.until)}, while a release is measured.`
      : 'Leave the page as it is until the freeze of its release is lifted.';
  }
  const [worst] = queries;
  const [leading, other] = autopsy.factors;
  if (autopsy.state !== 'decline' || !worst || !other) return autopsyAdvice(autopsy, through);
  const query = `“${cutText(worst.key, LONGEST_QUERY)}”`;
  const rival = worst.competing.find(({ clicks }) => clicks > worst.current.clicks);
  if (rival) {
    return `Decide which page should answer ${query}: more people reach ${pageName(rival.url)} by it now than this one.`;
  }
  if (leading!.metric === 'ctrPercent') {
    return `Compare the page's title and the results beside it for ${query}: Google showed the page, but fewer people chose it.`;
  }
  const positions = [worst.previous.position, worst.current.position];
  const isLower =
    positions[0] !== null && positions[1] !== null && positions[1]! - positions[0]! >= WORSE_POSITION;
  return isLower
    ? `See which pages rank above this one for ${query} now: it stands lower than before.`
    : `Check whether fewer people search for ${query}: the page holds its place, but was shown less often.`;
}
