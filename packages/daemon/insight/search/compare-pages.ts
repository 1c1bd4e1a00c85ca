import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { getWatchedSearchRows, type WatchedSearchRow } from '#engine/storage/warehouse/window-figures.ts';
import type { Period, TwoPeriods } from '#shared/history/periods.ts';
import type { ComparisonCoverage, SearchMetrics, SearchMovement } from '#shared/search/search-changes.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import { comparisonCoverage, coversAll } from './row-coverage.ts';

/** A page in two periods. Null where Google doesn't name it, which isn't the same as no clicks. */
export interface ComparedPage {
  /** Of its addresses the one that Google showed most, lately if at all. */
  key: string;
  previous: SearchMetrics | null;
  current: SearchMetrics | null;
}

/**
 * How the given pages did in two adjoining periods, worldwide, in their order. Each is given by all the addresses that it
 * has, since Google moves its figures from one to another as it likes. Null for a page that Google names in neither
 * period. Empty unless every row of both is there.
 */
export function comparePages(
  gsc: GscStore,
  { siteUid, sourceId }: SearchProperty,
  pages: readonly (readonly string[])[],
  periods: TwoPeriods & { days: number },
): ComparisonCoverage & { pages: (ComparedPage | null)[] } {
  const coverage = comparisonCoverage(gsc, sourceId, { grain: 'page', filterScope: UNFILTERED }, periods);
  if (!coversAll(coverage, periods.days)) return { ...coverage, pages: [] };
  const addresses = [...new Set(pages.flat())];
  const rowsIn = ({ startDate, endDate }: Period) =>
    getWatchedSearchRows(gsc, siteUid, sourceId, 'page', addresses, startDate, endDate, UNFILTERED);
  const [before, after] = [rowsIn(periods.previous), rowsIn(periods.current)];
  const compared = pages.map((own) => {
    const ofPage = ({ key }: WatchedSearchRow) => own.includes(key);
    const [previous, current] = [before.filter(ofPage), after.filter(ofPage)];
    const key = mostShown(current) ?? mostShown(previous);
    return key === undefined ? null : { key, previous: sumsOf(previous), current: sumsOf(current) };
  });
  return { ...coverage, pages: compared };
}

/** What moved between the periods. Only a page that Google names in both can be compared. */
export function pageMovement(page: ComparedPage | null | undefined): SearchMovement | null {
  if (!page?.previous || !page.current) return null;
  const { key, previous, current } = page;
  return { key, clicksChange: current.clicks - previous.clicks, previous, current };
}

function mostShown(rows: readonly WatchedSearchRow[]): string | undefined {
  return rows.toSorted((a, b) => b.impressions - a.impressions)[0]?.key;
}

function sumsOf(rows: readonly WatchedSearchRow[]): SearchMetrics | null {
  return rows.length > 0 ? searchTotals(rows) : null;
}
