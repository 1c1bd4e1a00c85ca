import { sumOf } from '../sum.ts';
import type { SearchMetrics } from './search-changes.ts';

/**
 * The figures of several days, pages or searches together. The average position counts each appearance once, so that
 * without any there is none.
 */
export function searchTotals(rows: readonly SearchMetrics[]): SearchMetrics {
  const impressions = sumOf(rows, (row) => row.impressions);
  const weighted = sumOf(rows, (row) => (row.position ?? 0) * row.impressions);
  return {
    clicks: sumOf(rows, (row) => row.clicks),
    impressions,
    position: impressions > 0 ? weighted / impressions : null,
  };
}
