import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getAddressChanges } from '#engine/storage/warehouse/movements.ts';
import { originOf } from '#engine/storage/warehouse/page-origins.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { shownAddresses } from '#engine/storage/warehouse/shown-addresses.ts';
import { getWatchedSearchRows, type WatchedSearchRow } from '#engine/storage/warehouse/window-figures.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { Period, TwoPeriods } from '#shared/history/periods.ts';
import { pageKey, withoutMarks } from '#shared/page-address.ts';
import type {
  ComparisonCoverage,
  SearchMetrics,
  SearchMovement,
  SearchRankings,
} from '#shared/search/search-changes.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { sumOf } from '#shared/sum.ts';
import { propertyOrigins } from '../../sites/own-pages.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { gainsAndLosses, MOST_MOVEMENTS } from './query-rankings.ts';
import { comparisonCoverage, coversAll } from './row-coverage.ts';

type ComparedPeriods = TwoPeriods & { days: number };
type PageMovements = ComparisonCoverage & { movements: SearchMovement[] };

/** So many that gained, and as many that lost, are read first for the few pages that are told. */
const FIRST_READ = 50;
const MOST_READ = 400;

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
export function pageMovements(
  gsc: GscStore,
  property: SearchProperty,
  addresses: readonly (readonly string[])[],
  periods: ComparedPeriods,
): PageMovements {
  const { pages, ...coverage } = comparePages(gsc, property, addresses, periods);
  const movements = new Map(
    pages.flatMap((page) => pageMovement(page) ?? []).map((movement) => [movement.key, movement]),
  );
  return {
    ...coverage,
    movements: [...movements.values()].sort((a, b) => a.clicksChange - b.clicksChange),
  };
}

/** A site's own pages that gained or lost most clicks. Without all rows of both periods nobody knows which. */
export function pageRankings(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
  periods: ComparedPeriods,
  most = MOST_MOVEMENTS,
): SearchRankings {
  const { gsc } = stores;
  const { sourceId } = property;
  const coverage = comparisonCoverage(gsc, sourceId, { grain: 'page', filterScope: UNFILTERED }, periods);
  if (!coversAll(coverage, periods.days)) return { ...coverage, gains: [], losses: [] };
  const changed = changedPages(stores, site, property, periods);
  const rankedOf = (read: number) => {
    const pages = changed.flatMap((each) => each.slice(0, read));
    const { movements } = pageMovements(gsc, property, shownAddresses(gsc, pages), periods);
    const named = movements.map((movement) => ({ ...movement, key: withoutMarks(movement.key) }));
    return gainsAndLosses(named, most);
  };
  const first = rankedOf(FIRST_READ);
  // Where a site got new addresses, most pages are named in one period only.
  const isEnough = [first.gains, first.losses].every(
    (found, side) => found.length === most || changed[side]!.length <= FIRST_READ,
  );
  return { ...coverage, ...(isEnough ? first : rankedOf(MOST_READ)) };
}

/** An address of each of a site's pages that gained clicks, and of each that lost some, the largest change first. */
function changedPages(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
  periods: ComparedPeriods,
): string[][] {
  const { own } = propertyOrigins(stores, site);
  const key = `changed pages ${JSON.stringify([property, periods, own])}`;
  return keptUntilChanged(stores.gsc, key, () => {
    const changes = getAddressChanges(stores.gsc, property, periods);
    const ownChanges = changes.filter(({ address }) => own.includes(originOf(address)));
    const pages = [...Map.groupBy(ownChanges, ({ address }) => pageKey(address)).values()].map((same) => ({
      address: same[0]!.address,
      change: sumOf(same, ({ clicksChange }) => clicksChange),
    }));
    return [1, -1].map((direction) =>
      pages
        .filter(({ change }) => direction * change > 0)
        .sort((a, b) => direction * (b.change - a.change))
        .slice(0, MOST_READ)
        .map(({ address }) => address),
    );
  });
}

/** Those that lost most clicks. */
export function losingPages(...site: Parameters<typeof pageRankings>): PageMovements {
  const { gains: _gains, losses: movements, ...coverage } = pageRankings(...site);
  return { ...coverage, movements };
}

function mostShown(rows: readonly WatchedSearchRow[]): string | undefined {
  return rows.toSorted((a, b) => b.impressions - a.impressions)[0]?.key;
}

function sumsOf(rows: readonly WatchedSearchRow[]): SearchMetrics | null {
  return rows.length > 0 ? searchTotals(rows) : null;
}
