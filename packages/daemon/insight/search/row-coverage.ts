import { getFinalDays, type RequiredPartition } from '#engine/storage/warehouse/coverage.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { SearchItem } from '#engine/storage/warehouse/search-item.ts';
import type { Period, TwoPeriods } from '#shared/history/periods.ts';
import type { ComparisonCoverage, SiteSearchChanges } from '#shared/search/search-changes.ts';

export interface PeriodCoverage {
  /** Days whose rows were final when fetched. */
  finalDays: number;
  /** Those among them that the row limit cut short. */
  truncatedDays: number;
}

/** How far the rows of one grain, such as those by page, cover some days. */
export function periodCoverage(
  gsc: GscStore,
  sourceId: number,
  rows: RequiredPartition,
  period: Period,
): PeriodCoverage {
  const days = getFinalDays(gsc, sourceId, rows, period);
  return { finalDays: days.length, truncatedDays: days.filter(({ truncated }) => truncated === 1).length };
}

export function comparisonCoverage(
  gsc: GscStore,
  sourceId: number,
  rows: RequiredPartition,
  periods: TwoPeriods,
): ComparisonCoverage {
  const previous = periodCoverage(gsc, sourceId, rows, periods.previous);
  const current = periodCoverage(gsc, sourceId, rows, periods.current);
  return {
    filterScope: rows.filterScope,
    previousDays: previous.finalDays,
    currentDays: current.finalDays,
    truncatedDays: previous.truncatedDays + current.truncatedDays,
  };
}

/** A row that is missing says something only where every row of every day is there. */
export function coversAll(
  { previousDays, currentDays, truncatedDays }: ComparisonCoverage,
  days: number,
): boolean {
  return previousDays === days && currentDays === days && truncatedDays === 0;
}

/** The coverage of rows that nobody looked for, or that can't be there. Pages are never filtered by country. */
export function noCoverage(item: SearchItem, filterScope: string): ComparisonCoverage {
  return {
    filterScope: item === 'page' ? UNFILTERED : filterScope,
    previousDays: 0,
    currentDays: 0,
    truncatedDays: 0,
  };
}

/** The same for whole lists of what changed. */
export function noRankings(filterScope: string): Pick<SiteSearchChanges, 'pages' | 'queries'> {
  const none = (item: SearchItem) => ({ ...noCoverage(item, filterScope), gains: [], losses: [] });
  return { pages: none('page'), queries: none('query') };
}
