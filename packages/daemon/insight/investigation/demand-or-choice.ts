import type { SearchMetrics } from '#shared/search/search-changes.ts';
import { sumOf } from '#shared/sum.ts';
import { isByChance, ROOTS_OF_THE_WORST } from '../usual-change.ts';

/** Clicks before and now, with the searches that brought them. */
export interface SearchedClicks extends Change {
  searches: readonly Change[];
  /** How many times as long as now the time before is. */
  times: number;
}

export interface Change {
  previous: SearchMetrics;
  current: SearchMetrics;
}

/** Google tries out other results beside a page, so that the share of those who choose it is never quite the same. */
const DRIFT_OF_RATES = 0.07;
/** A search is shown so many times as often, or as seldom, when programs begin or cease to read its results. */
const MOST_BY_PEOPLE = 2;

/** Whether clicks were lost because fewer people searched, or because fewer of them chose the result. Null if neither is clear. */
export function demandOrChoice({
  previous,
  current,
  searches,
  times,
}: SearchedClicks): 'demand' | 'choice' | null {
  const before = previous.clicks / times;
  if (current.clicks >= before) return null;
  const known = searches.some(hadClicks) ? searches.filter(hadClicks) : [{ previous, current }];
  const expected = before * Math.min(1, timesSearched(known, times));
  if (before - expected > expected - current.clicks) return 'demand';
  const counts = { previous: expected, current: current.clicks };
  return isByChance(counts, ROOTS_OF_THE_WORST, DRIFT_OF_RATES, times) ? null : 'choice';
}

/**
 * How many times as often people searched. Impressions alone don't tell, since most can be made by programs that read
 * results: each search counts by the clicks that it brought, and no more than people change it.
 */
function timesSearched(searches: readonly Change[], times: number): number {
  const most = Math.log(MOST_BY_PEOPLE);
  const change = ({ previous, current }: Change) =>
    Math.max(-most, Math.min(most, Math.log((times * current.impressions) / previous.impressions)));
  const clicks = sumOf(searches, ({ previous }) => previous.clicks);
  return Math.exp(sumOf(searches, (search) => search.previous.clicks * change(search)) / clicks);
}

function hadClicks({ previous }: Change): boolean {
  return previous.clicks > 0;
}
