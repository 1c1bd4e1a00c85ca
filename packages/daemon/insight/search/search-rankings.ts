import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getSearchMovements, type MovementRow } from '#engine/storage/warehouse/movements.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { PropertyScope } from '#engine/storage/warehouse/property-days.ts';
import type { SearchItem } from '#engine/storage/warehouse/search-item.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import type { Optional } from '#shared/optional.ts';
import type { SearchMovement, SearchRankings } from '#shared/search/search-changes.ts';
import { comparisonCoverage, coversAll } from './row-coverage.ts';

/** So many gains and so many losses are told. */
const MOST_MOVEMENTS = 5;
/** Read for the few that are told, where some may be pages of another site on the same property. */
const MOST_READ = 50;

type Chosen = Optional<{ limit: number; isOwn: (address: string) => boolean }>;

/** The pages or queries that gained or lost most clicks. Without all rows of both periods nobody knows which. */
export function searchRankings(
  gsc: GscStore,
  property: PropertyScope,
  item: SearchItem,
  periods: TwoPeriods & { days: number },
  { limit = MOST_MOVEMENTS, isOwn }: Chosen = {},
): SearchRankings {
  const filterScope = item === 'page' ? UNFILTERED : property.filterScope;
  const coverage = comparisonCoverage(gsc, property.sourceId, { grain: item, filterScope }, periods);
  if (!coversAll(coverage, periods.days)) return { ...coverage, gains: [], losses: [] };
  const { previous, current } = periods;
  const windows = {
    startDate: previous.startDate,
    previousEndDate: previous.endDate,
    currentStartDate: current.startDate,
    endDate: current.endDate,
    filterScope,
    limit: isOwn ? MOST_READ : limit,
  };
  const { siteUid, sourceId } = property;
  const key = `movements ${JSON.stringify([siteUid, sourceId, item, windows])}`;
  const movements = keptUntilChanged(gsc, key, () => getSearchMovements(gsc, siteUid, item, windows))
    .filter(({ key }) => isOwn?.(key) ?? true)
    .map(searchMovement);
  return {
    ...coverage,
    gains: movements.filter(({ clicksChange }) => clicksChange > 0).slice(0, limit),
    losses: movements.filter(({ clicksChange }) => clicksChange < 0).slice(0, limit),
  };
}

export function searchMovement(row: MovementRow): SearchMovement {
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
