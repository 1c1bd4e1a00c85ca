import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getExactPageMovements } from '#engine/storage/warehouse/movements.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import type { ComparisonCoverage, SearchMovement } from '#shared/search/search-changes.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import { comparisonCoverage, coversAll } from './row-coverage.ts';
import { searchMovement } from './search-rankings.ts';

type Periods = TwoPeriods & { days: number };

/** How the given pages did in two adjoining periods, worldwide. Empty unless every row of both is there. */
export function comparePages(
  gsc: GscStore,
  { siteUid, sourceId }: SearchProperty,
  addresses: string[],
  periods: Periods,
): ComparisonCoverage & { movements: SearchMovement[] } {
  const { previous, current, days } = periods;
  const coverage = comparisonCoverage(gsc, sourceId, { grain: 'page', filterScope: UNFILTERED }, periods);
  const windows = {
    startDate: previous.startDate,
    currentStartDate: current.startDate,
    endDate: current.endDate,
  };
  const rows = coversAll(coverage, days) ? getExactPageMovements(gsc, siteUid, addresses, windows) : [];
  return { ...coverage, movements: rows.map(searchMovement) };
}
