import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { periodsEnding, type TwoPeriods } from '#shared/history/periods.ts';
import type { SearchMovement } from '#shared/search/search-changes.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import { type ComparedPage, comparePages } from '../search/compare-pages.ts';
import { searchMovement } from '../search/query-rankings.ts';
import { searchSeason } from '../search/search-season.ts';
import { isByChance, type Season, yearBefore } from '../usual-change.ts';
import { demandOrChoice } from './demand-or-choice.ts';
import { type Cause, isHardlyShown, leftBySeason, lossCause, TELLING_CLICKS } from './loss-cause.ts';
import { lostQueries } from './lost-queries.ts';

/** Hardly anybody looks at a third page of results. */
const LAST_SEEN_PLACE = 20;

type Page = ComparedPage | null | undefined;

/** What cost each of some pages its clicks. `addresses` are all that each has, in the same order. */
export function pageCauses(
  gsc: GscStore,
  property: SearchProperty,
  pages: readonly (SearchMovement | null)[],
  addresses: readonly (readonly string[])[],
  periods: TwoPeriods & { days: number },
): (Cause | null)[] {
  const { days, current } = periods;
  const weeks = comparePages(gsc, property, addresses, { days: 7, ...periodsEnding(current.endDate, 7) });
  const yearAgo = comparePages(gsc, property, addresses, { days, ...yearBefore(periods) });
  const losing = pages.map((page, at) => (page && page.clicksChange < 0 ? addresses[at]! : []));
  const queries = lostQueries(gsc, property, losing, periods);
  const ofSite = searchSeason(gsc, property, periods);
  return pages.map((page, at) => {
    if (page === null) return null;
    const searches = queries[at]!.map(searchMovement);
    const season = pageSeason(yearAgo.pages[at], ofSite);
    const usualWeek = (7 / days) * page.previous.clicks * leftBySeason(page, season);
    return lossCause({
      ...page,
      worst: searches[0],
      season,
      // One whose season is over is still shown now and then.
      isOut: isMissed(weeks.pages[at]) && (usualWeek >= TELLING_CLICKS || isHardlyShown(page, season)),
      demandOrChoice: () => demandOrChoice({ ...page, searches, times: 1 }),
    });
  });
}

/** Its own where its clicks of the year before show one, as of a page about Christmas, or else its site's. */
function pageSeason(yearAgo: Page, ofSite: Season): Season {
  const clicks = { previous: yearAgo?.previous?.clicks ?? 0, current: yearAgo?.current?.clicks ?? 0 };
  return isByChance(clicks) ? ofSite : { ...ofSite, yearBefore: clicks };
}

/**
 * Whether nobody saw it in Google in the latest week. Programs read on to where people never get, and find there also what
 * Google has all but dropped.
 */
function isMissed(weeks: Page): boolean {
  const latest = weeks?.current;
  return !latest || (latest.clicks === 0 && latest.position! > LAST_SEEN_PLACE);
}
