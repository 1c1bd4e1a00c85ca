import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getAddressChanges } from '#engine/storage/warehouse/movements.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { getWatchedSearchRows, type WatchedSearchRow } from '#engine/storage/warehouse/window-figures.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { Period, TwoPeriods } from '#shared/history/periods.ts';
import { otherAddresses } from '#shared/page-address.ts';
import type {
  ComparisonCoverage,
  SearchMetrics,
  SearchMovement,
  SearchRankings,
} from '#shared/search/search-changes.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { ownPages } from '../../sites/own-pages.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { gainsAndLosses, MOST_MOVEMENTS } from './query-rankings.ts';
import { comparisonCoverage, coversAll } from './row-coverage.ts';

type ComparedPeriods = TwoPeriods & { days: number };
type MovedPages = ComparisonCoverage & { movements: SearchMovement[] };

/** Read first for the few pages that are told. */
const FIRST_READ = 50;
/** Of those that gained, and of those that lost, where Google moves a site: its addresses change more than any page does. */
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

/**
 * A site's own pages that gained or lost most clicks, each at all of its addresses: what one of them lost, another may have
 * gained. Without all rows of both periods nobody knows which.
 */
export function pageRankings(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
  periods: ComparedPeriods,
  most = MOST_MOVEMENTS,
): SearchRankings {
  const { gsc } = stores;
  const { siteUid, sourceId } = property;
  const { previous, current, days } = periods;
  const coverage = comparisonCoverage(gsc, sourceId, { grain: 'page', filterScope: UNFILTERED }, periods);
  if (!coversAll(coverage, days)) return { ...coverage, gains: [], losses: [] };
  const isOwn = ownPages(stores, site);
  // All the largest changes may be those of a larger site on the property, so it is read on until there are enough.
  for (let limit = FIRST_READ; ; limit *= 20) {
    const key = `address changes ${JSON.stringify([siteUid, sourceId, previous, current, limit])}`;
    const read = keptUntilChanged(gsc, key, () => getAddressChanges(gsc, property, periods, limit));
    const sides = ([1, -1] as const).map((direction) => {
      const changes = read.filter(({ clicksChange }) => direction * clicksChange > 0);
      return {
        own: changes.filter(({ address }) => isOwn(address)).slice(0, MOST_ADDRESSES),
        // What wasn't read changed no more than the last address that was.
        unread: changes.length < limit ? 0 : Math.abs(changes.at(-1)!.clicksChange),
      };
    });
    const addresses = sides.flatMap(({ own }) => own.map(({ address }) => otherAddresses(address)));
    const { gains, losses } = gainsAndLosses(movedPages(gsc, property, addresses, periods).movements, most);
    const isEnough = [gains, losses].every((found, side) => {
      const { own, unread } = sides[side]!;
      return own.length === MOST_ADDRESSES || Math.abs(found[most - 1]?.clicksChange ?? 0) >= unread;
    });
    if (isEnough) return { ...coverage, gains, losses };
  }
}

/** Those that lost most clicks. */
export function losingPages(...site: Parameters<typeof pageRankings>): MovedPages {
  const { gains: _gains, losses: movements, ...coverage } = pageRankings(...site);
  return { ...coverage, movements };
}

function mostShown(rows: readonly WatchedSearchRow[]): string | undefined {
  return rows.toSorted((a, b) => b.impressions - a.impressions)[0]?.key;
}

function sumsOf(rows: readonly WatchedSearchRow[]): SearchMetrics | null {
  return rows.length > 0 ? searchTotals(rows) : null;
}
