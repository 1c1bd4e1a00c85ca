import type { Compared, SearchMetrics } from '#shared/search/search-changes.ts';
import { sumOf } from '#shared/sum.ts';
import { isByChance } from '../usual-change.ts';

/** Clicks before and now, with some of the searches that brought them. */
export interface SearchedClicks<Search extends Compared = Compared> extends Compared {
  searches: readonly Search[];
  /** Of how many periods the figures before are the mean. */
  times: number;
}

/** People search for something so many times as often, or as seldom, at most. The rest is done by programs. */
const MOST_BY_PEOPLE = 2;

/**
 * Whether clicks were lost as fewer people searched, or as fewer of them chose the result. Null where neither is clear, or
 * where they were lost as the results stand further down.
 */
export function demandOrChoice(compared: SearchedClicks): 'demand' | 'choice' | null {
  const { previous, current, times } = compared;
  if (current.clicks >= previous.clicks) return null;
  const searches = clickedSearches(compared);
  const searched = previous.clicks * Math.min(1, typicalChange(searches, timesSearched));
  if (previous.clicks - searched > searched - current.clicks) return 'demand';
  const seen = searched * typicalChange(searches, shareOfPlace);
  if (searched - seen > seen - current.clicks) return null;
  const counts = { previous: searched, current: current.clicks };
  return isByChance(counts, times) ? null : 'choice';
}

/** Those that brought clicks before. The ones that aren't known one by one are taken for another. */
function clickedSearches(compared: SearchedClicks): Compared[] {
  const unlisted = {
    previous: figuresBeside(compared, 'previous'),
    current: figuresBeside(compared, 'current'),
  };
  return [...compared.searches, unlisted].filter((search) => search.previous.clicks > 0);
}

/** What is left beside the searches. Both can come from Google on different days, and differ a little. */
function figuresBeside({ searches, ...whole }: SearchedClicks, period: keyof Compared): SearchMetrics {
  const { clicks, impressions } = whole[period];
  const left = Math.max(0, clicks - sumOf(searches, (search) => search[period].clicks));
  return {
    clicks: left,
    impressions: Math.max(left, impressions - sumOf(searches, (search) => search[period].impressions)),
    position: null,
  };
}

/**
 * How many times as much something is of the searches together. Each counts by the clicks that it brought, since most
 * impressions can be made by programs that read results.
 */
function typicalChange(searches: readonly Compared[], changeOf: (search: Compared) => number): number {
  const change = sumOf(searches, (search) => search.previous.clicks * Math.log(changeOf(search)));
  return Math.exp(change / sumOf(searches, (search) => search.previous.clicks));
}

function timesSearched({ previous, current }: Compared): number {
  const shown = current.impressions / previous.impressions;
  return Math.max(1 / MOST_BY_PEOPLE, Math.min(MOST_BY_PEOPLE, shown));
}

/** Twice as far down, half as many choose a result. */
function shareOfPlace({ previous, current }: Compared): number {
  return previous.position && current.position ? Math.min(1, previous.position / current.position) : 1;
}
