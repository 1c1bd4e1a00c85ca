import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getSearchMovements } from '#engine/storage/warehouse/movements.ts';
import { getPropertyDays } from '#engine/storage/warehouse/property-days.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { periodEnding } from '#shared/history/periods.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { ownNameFinder, ownTermsOf } from '../opportunities/own-name.ts';
import type { ComparedProperty } from '../search/latest-searches.ts';
import { searchMovement } from '../search/query-rankings.ts';
import { periodCoverage } from '../search/row-coverage.ts';
import type { SearchedClicks } from './demand-or-choice.ts';

/** So many times as long a time before tells what is usual better, as chance moves it less. */
const LONGER = 3;
/** Those that bring nearly all clicks. */
const MOST_SEARCHES = 200;

/**
 * The site's clicks now against those of a longer time before: first without the searches for its own name, which is
 * mostly chosen whatever stands beside it, then all of them.
 */
export function longerComparison(
  { gsc, workspace }: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
  { whole, periods }: Pick<ComparedProperty, 'periods'> & { whole: NonNullable<ComparedProperty['whole']> },
): SearchedClicks[] {
  const { siteUid, sourceId, filterScope } = property;
  const { previous, current, days } = periods;
  const rows = { grain: 'query', filterScope } as const;
  const times = [LONGER, 1].find((times) => {
    const known = periodCoverage(gsc, sourceId, rows, periodEnding(current.endDate, (times + 1) * days));
    return known.finalDays === (times + 1) * days && known.truncatedDays === 0;
  });
  if (times === undefined) return [{ ...whole, searches: [], times: 1 }];
  const before = periodEnding(previous.endDate, times * days);
  const options = {
    startDate: before.startDate,
    currentStartDate: current.startDate,
    endDate: current.endDate,
    filterScope,
    limit: MOST_SEARCHES,
  };
  const key = `longer comparison ${JSON.stringify([siteUid, sourceId, options])}`;
  const searches = keptUntilChanged(gsc, key, () =>
    getSearchMovements(gsc, siteUid, 'query', options).map(searchMovement),
  );
  const isForOwnName = ownNameFinder(site, ownTermsOf(workspace, site));
  const others = searches.filter((search) => !isForOwnName(search.key));
  return [
    {
      previous: searchTotals(others.map((search) => search.previous)),
      current: searchTotals(others.map((search) => search.current)),
      searches: others,
      times,
    },
    {
      previous: searchTotals(getPropertyDays(gsc, property, before.startDate, before.endDate)),
      current: whole.current,
      searches,
      times,
    },
  ];
}
