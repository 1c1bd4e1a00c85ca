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
/** Read first for the few that are told, where some may be pages of another site on the same property. */
const FIRST_READ = 50;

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
  };
  const { siteUid, sourceId } = property;
  const read = (most: number) => {
    const options = { ...windows, limit: most };
    const key = `movements ${JSON.stringify([siteUid, sourceId, item, options])}`;
    return keptUntilChanged(gsc, key, () => getSearchMovements(gsc, siteUid, item, options)).map(
      searchMovement,
    );
  };
  const movements = isOwn ? ownMovements(read, isOwn, limit) : read(limit);
  return {
    ...coverage,
    gains: movements.filter(isGain).slice(0, limit),
    losses: movements.filter(isLoss).slice(0, limit),
  };
}

const isGain = ({ clicksChange }: SearchMovement) => clicksChange > 0;
const isLoss = ({ clicksChange }: SearchMovement) => clicksChange < 0;

/** All the largest changes may be those of a larger site on the property, so it is read on until there are enough. */
function ownMovements(
  read: (most: number) => SearchMovement[],
  isOwn: (address: string) => boolean,
  wanted: number,
): SearchMovement[] {
  for (let most = FIRST_READ; ; most *= 20) {
    const all = read(most);
    const own = all.filter(({ key }) => isOwn(key));
    const isEnough = [isGain, isLoss].every(
      (direction) => own.filter(direction).length >= wanted || all.filter(direction).length < most,
    );
    if (isEnough) return own;
  }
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
