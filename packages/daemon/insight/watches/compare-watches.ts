/*
 * Puts the figures of two weeks beside each saved watch. The rows are read per kind and week for
 * all watches together, and each watch then picks its own out of them. A week that isn't whole
 * gives a status in place of figures, so that a gap in the data isn't read as a loss.
 */
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { getWatchedSearchRows, type WatchedSearchRow } from '#engine/storage/warehouse/window-figures.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { Period, TwoPeriods } from '#shared/history/periods.ts';
import type { SavedWatch, SiteWatch, WatchSample } from '#shared/history/site-watches.ts';
import { pageAddresses } from '#shared/page-address.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import { periodCoverage } from '../search/row-coverage.ts';

/**
 * The periods passed in have to be this long. In a shorter one the final days could never reach
 * seven, and every watch would show missing days.
 */
const DAYS = 7;

/** The rows of what is watched in one week, and whether a row that is missing there says anything. */
interface WatchedWeek {
  /**
   * Null means that the week is whole, and only then does a missing row say that nothing was
   * reported.
   */
  gap: 'missing_days' | 'truncated' | null;
  rows: readonly WatchedSearchRow[];
}

/** How the watched pages and queries did in two weeks. */
export function compareWatches(
  gsc: GscStore,
  site: SiteRow,
  property: SearchProperty,
  watches: readonly SavedWatch[],
  { previous, current }: TwoPeriods,
): SiteWatch[] {
  const keys = (watch: SavedWatch) =>
    watch.kind === 'page' ? pageAddresses(site, watch.value) : [watch.value];
  // This makes one read per week, so two kinds and two weeks take four reads however many watches
  // there are.
  const weeksOf = (kind: SavedWatch['kind']) => {
    const watched = watches.filter((watch) => watch.kind === kind).flatMap(keys);
    return [previous, current].map((period) => watchedWeek(gsc, property, kind, watched, period));
  };
  const weeks = { page: weeksOf('page'), query: weeksOf('query') };
  return watches.map((watch) => {
    // The order is that of the array in `weeksOf`: the earlier week first. The cast is needed
    // since `map` loses the length.
    const [before, after] = weeks[watch.kind] as [WatchedWeek, WatchedWeek];
    return { ...watch, previous: sample(before, keys(watch)), current: sample(after, keys(watch)) };
  });
}

function watchedWeek(
  gsc: GscStore,
  { siteUid, sourceId, filterScope }: SearchProperty,
  kind: SavedWatch['kind'],
  keys: string[],
  period: Period,
): WatchedWeek {
  // Pages are read without a filter, queries within the property's own. Coverage and rows have to
  // use the same scope, or the gap would be told from other data than the figures.
  const scope = kind === 'page' ? UNFILTERED : filterScope;
  const { startDate, endDate } = period;
  const coverage = periodCoverage(gsc, sourceId, { grain: kind, filterScope: scope }, period);
  const rows = getWatchedSearchRows(gsc, siteUid, sourceId, kind, keys, startDate, endDate, scope);
  // Missing days go before truncated ones: six final days of which one is truncated give
  // `missing_days`.
  return {
    gap: coverage.finalDays < DAYS ? 'missing_days' : coverage.truncatedDays > 0 ? 'truncated' : null,
    rows,
  };
}

/** A page's figures are those of all its addresses: Google moves them from one to another as it likes. */
function sample({ gap, rows }: WatchedWeek, keys: readonly string[]): WatchSample {
  // This comes before the rows are looked at, since a week with a gap can have rows too, and their
  // sum would be too low.
  if (gap !== null) return { status: gap, metrics: null };
  const own = rows.filter(({ key }) => keys.includes(key));
  return own.length === 0
    ? { status: 'unreported', metrics: null }
    : { status: 'complete', metrics: searchTotals(own) };
}
