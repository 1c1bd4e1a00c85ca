/*
 * Ranks the queries of a property by the clicks they gained or lost between two periods, and turns
 * stored movement rows into the shape that is shown. Coverage is settled first, since the
 * movements are asked for only when both periods are complete. The rows then pass through the
 * conversion and are split by the sign of their change.
 */
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getSearchMovements, type MovementRow } from '#engine/storage/warehouse/movements.ts';
import type { PropertyScope } from '#engine/storage/warehouse/property-days.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import type { SearchMovement, SearchRankings } from '#shared/search/search-changes.ts';
import { comparisonCoverage, coversAll } from './row-coverage.ts';

/** So many gains and so many losses are told. */
export const MOST_MOVEMENTS = 5;

/** The queries that gained or lost most clicks. Without all rows of both periods nobody knows which. */
export function queryRankings(
  gsc: GscStore,
  { siteUid, sourceId, filterScope }: PropertyScope,
  periods: TwoPeriods & { days: number },
  most = MOST_MOVEMENTS,
): SearchRankings {
  const coverage = comparisonCoverage(gsc, sourceId, { grain: 'query', filterScope }, periods);
  // With 28 days asked and 28 and 27 found, or a single truncated day, both lists stay empty. The
  // coverage is still returned, because the caveats count missing and cut days from it.
  if (!coversAll(coverage, periods.days)) return { ...coverage, gains: [], losses: [] };
  const { previous, current } = periods;
  const options = {
    startDate: previous.startDate,
    previousEndDate: previous.endDate,
    currentStartDate: current.startDate,
    endDate: current.endDate,
    filterScope,
    limit: most,
  };
  // The key holds every argument of the read, the limit included, so an answer for 5 rows is not
  // taken for one of 50.
  const key = `query movements ${JSON.stringify([siteUid, sourceId, options])}`;
  const movements = keptUntilChanged(gsc, key, () => getSearchMovements(gsc, siteUid, 'query', options));
  return { ...coverage, ...gainsAndLosses(movements.map(searchMovement), most) };
}

/** The largest changes first */
export function gainsAndLosses(
  movements: readonly SearchMovement[],
  most: number,
): Pick<SearchRankings, 'gains' | 'losses'> {
  // The direction flips both filter and order: gains run 9, 4 and losses -9, -4. Unchanged queries
  // fall out of both. Filtering makes a new array, so sorting leaves the caller's list as it was.
  const largest = (direction: 1 | -1) =>
    movements
      .filter(({ clicksChange }) => direction * clicksChange > 0)
      .sort((a, b) => direction * (b.clicksChange - a.clicksChange))
      .slice(0, most);
  return { gains: largest(1), losses: largest(-1) };
}

export function searchMovement(row: MovementRow): SearchMovement {
  // The position is an average weighted by impressions: a weighted sum of 30 over 10 impressions
  // gives 3. Without impressions it is null rather than a division by zero.
  const metrics = (clicks: number, impressions: number, weighted: number) => ({
    clicks,
    impressions,
    position: impressions > 0 ? weighted / impressions : null,
  });
  return {
    key: row.key,
    clicksChange: row.current_clicks - row.previous_clicks,
    previous: metrics(row.previous_clicks, row.previous_impressions, row.previous_weighted_position),
    current: metrics(row.current_clicks, row.current_impressions, row.current_weighted_position),
  };
}
