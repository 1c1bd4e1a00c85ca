import type { SearchMetrics } from '#shared/search/search-changes.ts';
import { sumOf } from '#shared/sum.ts';
import { isByChance, ROOTS_OF_THE_WORST } from '../usual-change.ts';

type Figures = Pick<SearchMetrics, 'clicks' | 'impressions'>;
type Change = Record<'previous' | 'current', Figures>;

/** Clicks before and now, with some of the searches that brought them. */
export interface SearchedClicks extends Change {
  searches: readonly Change[];
  /** How many times as long as now the time before is. */
  times: number;
}

/** People search for something so many times as often, or as seldom, at most. The rest is done by programs. */
const MOST_BY_PEOPLE = 2;

/**
 * Whether clicks were lost as fewer people searched, or as fewer of them chose the result. Null where neither is clear.
 * `drift` is the share by which click rates differ by themselves, since Google tries out other results beside them.
 */
export function demandOrChoice(compared: SearchedClicks, drift: number): 'demand' | 'choice' | null {
  const { previous, current, times } = compared;
  const before = previous.clicks / times;
  if (current.clicks >= before) return null;
  const expected = before * Math.min(1, timesSearched(compared));
  if (before - expected > expected - current.clicks) return 'demand';
  const counts = { previous: expected, current: current.clicks };
  return isByChance(counts, ROOTS_OF_THE_WORST, drift, times) ? null : 'choice';
}

/**
 * How many times as often people searched. All impressions together don't tell, since most can be made by programs that
 * read results: each search counts by the clicks that it brought, and those that aren't known one by one as another.
 */
function timesSearched(compared: SearchedClicks): number {
  const { searches, times } = compared;
  const others = {
    previous: figuresBeside(compared, 'previous'),
    current: figuresBeside(compared, 'current'),
  };
  const clicked = [...searches, others].filter((search) => search.previous.clicks > 0);
  const most = Math.log(MOST_BY_PEOPLE);
  const change = sumOf(clicked, (search) => {
    const shown = (times * search.current.impressions) / search.previous.impressions;
    return search.previous.clicks * Math.max(-most, Math.min(most, Math.log(shown)));
  });
  return Math.exp(change / sumOf(clicked, (search) => search.previous.clicks));
}

/** What is left beside the searches. Both can come from Google on different days, and differ a little. */
function figuresBeside({ searches, ...whole }: SearchedClicks, period: keyof Change): Figures {
  const { clicks, impressions } = whole[period];
  const left = Math.max(0, clicks - sumOf(searches, (search) => search[period].clicks));
  return {
    clicks: left,
    impressions: Math.max(left, impressions - sumOf(searches, (search) => search[period].impressions)),
  };
}
