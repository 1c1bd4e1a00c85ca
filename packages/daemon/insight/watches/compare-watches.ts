import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { getWatchedSearchRows, type WatchedSearchRow } from '#engine/storage/warehouse/window-figures.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { Period, TwoPeriods } from '#shared/history/periods.ts';
import type { SavedWatch, SiteWatch, WatchSample } from '#shared/history/site-watches.ts';
import { sumOf } from '#shared/sum.ts';
import { pageAddresses } from '../../sites/page-address.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import { periodCoverage } from '../search/row-coverage.ts';

const DAYS = 7;

/** The rows of what is watched in one week, and whether a row that is missing there says anything. */
interface WatchedWeek {
  gap: 'missing_days' | 'truncated' | null;
  rows: ReadonlyMap<string, WatchedSearchRow>;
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
  const weeksOf = (kind: SavedWatch['kind']) => {
    const watched = watches.filter((watch) => watch.kind === kind).flatMap(keys);
    return [previous, current].map((period) => watchedWeek(gsc, property, kind, watched, period));
  };
  const weeks = { page: weeksOf('page'), query: weeksOf('query') };
  return watches.map((watch) => {
    const [before, after] = weeks[watch.kind] as [WatchedWeek, WatchedWeek];
    const key = busiest(keys(watch), [before, after]);
    return { ...watch, previous: sample(before, key), current: sample(after, key) };
  });
}

function watchedWeek(
  gsc: GscStore,
  { siteUid, sourceId, filterScope }: SearchProperty,
  kind: SavedWatch['kind'],
  keys: string[],
  period: Period,
): WatchedWeek {
  const scope = kind === 'page' ? UNFILTERED : filterScope;
  const { startDate, endDate } = period;
  const coverage = periodCoverage(gsc, sourceId, { grain: kind, filterScope: scope }, period);
  const rows = getWatchedSearchRows(gsc, siteUid, sourceId, kind, keys, startDate, endDate, scope);
  return {
    gap: coverage.finalDays < DAYS ? 'missing_days' : coverage.truncatedDays > 0 ? 'truncated' : null,
    rows: new Map(rows.map((row) => [row.key, row])),
  };
}

/** One address stands for a page in both weeks. The others mostly redirect to it. */
function busiest(keys: readonly string[], weeks: readonly WatchedWeek[]): string {
  const impressions = (key: string) => sumOf(weeks, ({ rows }) => rows.get(key)?.impressions ?? 0);
  return keys.reduce((best, key) => (impressions(key) > impressions(best) ? key : best), keys[0] ?? '');
}

function sample({ gap, rows }: WatchedWeek, key: string): WatchSample {
  const row = rows.get(key);
  if (gap !== null) return { status: gap, metrics: null };
  if (!row) return { status: 'unreported', metrics: null };
  const { clicks, impressions, position } = row;
  return { status: 'complete', metrics: { clicks, impressions, position } };
}
