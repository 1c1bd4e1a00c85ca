import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { getWatchedSearchRows, type WatchedSearchRow } from '#engine/storage/warehouse/window-figures.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { Period, TwoPeriods } from '#shared/history/periods.ts';
import type { ComparisonCoverage, SearchMetrics, SearchMovement } from '#shared/search/search-changes.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { ownPages } from '../../sites/own-pages.ts';
import { otherAddresses } from '../../sites/page-address.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { comparisonCoverage, coversAll } from './row-coverage.ts';
import { searchRankings } from './search-rankings.ts';

type ComparedPeriods = TwoPeriods & { days: number };
type MovedPages = ComparisonCoverage & { movements: SearchMovement[] };

/** Read for the few pages that lost most, where Google moves a site: its old addresses lose more than any page does. */
const MOST_ADDRESSES = 400;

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
  periods: ComparedPeriods,
): ComparisonCoverage & { pages: (ComparedPage | null)[] } {
  const coverage = comparisonCoverage(gsc, sourceId, { grain: 'page', filterScope: UNFILTERED }, periods);
  if (!coversAll(coverage, periods.days)) return { ...coverage, pages: [] };
  const addresses = [...new Set(pages.flat())];
  const rowsIn = ({ startDate, endDate }: Period) =>
    getWatchedSearchRows(gsc, siteUid, sourceId, 'page', addresses, startDate, endDate, UNFILTERED);
  const byAddress = (period: Period) => new Map(rowsIn(period).map((row) => [row.key, row]));
  const [before, after] = [byAddress(periods.previous), byAddress(periods.current)];
  const compared = pages.map((own) => {
    const previous = own.flatMap((key) => before.get(key) ?? []);
    const current = own.flatMap((key) => after.get(key) ?? []);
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

/** What moved of the same pages, each once, however often it was named. The largest loss comes first. */
export function movedPages(
  gsc: GscStore,
  property: SearchProperty,
  addresses: readonly (readonly string[])[],
  periods: ComparedPeriods,
): MovedPages {
  const { pages, ...coverage } = comparePages(gsc, property, addresses, periods);
  const movements = new Map(
    pages.flatMap((page) => pageMovement(page) ?? []).map((movement) => [movement.key, movement]),
  );
  return {
    ...coverage,
    movements: [...movements.values()].sort((a, b) => a.clicksChange - b.clicksChange),
  };
}

/** A site's own pages that lost most clicks. What one address of a page lost, another may have gained. */
export function losingPages(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
  periods: ComparedPeriods,
  most: number,
  limit = 4 * most,
): MovedPages {
  const { gsc } = stores;
  const isOwn = ownPages(stores, site);
  const ranked = searchRankings(gsc, property, 'page', periods, { isOwn, limit });
  const addresses = ranked.losses.map(({ key }) => otherAddresses(key));
  const { movements, ...coverage } = movedPages(gsc, property, addresses, periods);
  const losses = movements.filter(({ clicksChange }) => clicksChange < 0).slice(0, most);
  // What wasn't read lost no more than the last address that was.
  const last = ranked.losses[limit - 1];
  const isEnough = !last || (losses[most - 1]?.clicksChange ?? 0) <= last.clicksChange;
  return isEnough || limit === MOST_ADDRESSES
    ? { ...coverage, movements: losses }
    : losingPages(stores, site, property, periods, most, MOST_ADDRESSES);
}

function mostShown(rows: readonly WatchedSearchRow[]): string | undefined {
  return rows.toSorted((a, b) => b.impressions - a.impressions)[0]?.key;
}

function sumsOf(rows: readonly WatchedSearchRow[]): SearchMetrics | null {
  return rows.length > 0 ? searchTotals(rows) : null;
}
