import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { periodsEnding, type TwoPeriods } from '#shared/history/periods.ts';
import { otherAddresses } from '#shared/page-address.ts';
import type { SearchMovement } from '#shared/search/search-changes.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import { comparePages } from '../search/compare-pages.ts';
import { searchMovement } from '../search/query-rankings.ts';
import { lossSeason } from '../search/search-season.ts';
import { pageSeason, yearBefore } from '../usual-change.ts';
import { type Cause, countsOf, pageCause } from './loss-cause.ts';
import { lostQueries } from './lost-queries.ts';

/** Hardly anybody looks at a third page of results. */
const LAST_SEEN_PLACE = 20;

/** What cost pages of a site their clicks, by their addresses. What cost the site its own counts too, where it is known. */
export function pageCauses(
  gsc: GscStore,
  property: SearchProperty,
  pages: readonly SearchMovement[],
  periods: TwoPeriods & { days: number },
  siteCause: Cause | null = null,
): Map<string, Cause | null> {
  const keys = pages.map(({ key }) => key);
  const addresses = keys.map(otherAddresses);
  const week = { days: 7, ...periodsEnding(periods.current.endDate, 7) };
  const inWeeks = comparePages(gsc, property, addresses, week).pages;
  const aYearBefore = { days: periods.days, ...yearBefore(periods) };
  const before = comparePages(gsc, property, addresses, aYearBefore).pages;
  const losing = pages.filter(({ clicksChange }) => clicksChange < 0).map(({ key }) => key);
  const queries = Map.groupBy(lostQueries(gsc, property, losing, periods), ({ page_url }) => page_url);
  const ofSite = lossSeason(gsc, property, periods);
  const causes = pages.map((page, at) => {
    const inWeek = inWeeks[at]?.current;
    const yearAgo = before[at];
    const clicksThen = {
      previous: yearAgo?.previous?.clicks ?? 0,
      current: yearAgo?.current?.clicks ?? 0,
    };
    const cause = pageCause(page, {
      queries: (queries.get(page.key) ?? []).map(searchMovement),
      siteCause,
      season: pageSeason(countsOf(page), clicksThen, ofSite),
      // Programs read on to where people never get, and find there also what Google has all but dropped.
      isMissed: !inWeek || (inWeek.clicks === 0 && inWeek.position! > LAST_SEEN_PLACE),
      days: periods.days,
    });
    return [page.key, cause] as const;
  });
  return new Map(causes);
}
