/*
 * Fills a temporary warehouse in each test through the partition writers, then reads it back
 * through the movement queries. The cases turn on which days fall in a window, and on the
 * difference between a row with 0 clicks and no row at all. The clicked searches count a missing
 * row as 0, while the other queries leave the item out. Equal changes are ordered by stored id, so
 * the order of writing decides part of the results.
 */
import { expect, test } from 'vitest';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import type { GscStore } from './gsc-store.ts';
import {
  getClickedSearches,
  getExactPageMovement,
  getExactPageMovements,
  getPageQueryLosses,
  getSearchMovements,
} from './movements.ts';
import { replacePagePartition, replaceQueryPagePartition, replaceQueryPartition } from './partitions.ts';
import { readSourceId } from './sources.ts';

/**
 * The previous window is 1 and 2 January, as it runs up to the day before `currentStartDate`; the
 * current one is 3 and 4 January.
 */
const windows = { startDate: '2026-01-01', currentStartDate: '2026-01-03', endDate: '2026-01-04' };
const options = { ...windows, filterScope: 'unfiltered', limit: 10 };
const day = (date: string) => ({ siteUid: 'site', date, dataState: 'final' });
/**
 * With 10 impressions at position 2, each stored row adds 20 to a weighted position.
 */
const row = (clicks: number) => ({ clicks, impressions: 10, position: 2 });

/** Stores the clicks of each query on each day, in the order of first mention. */
function storeQueries(store: GscStore, clicks: Record<string, Record<string, number>>): void {
  for (const [date, queries] of Object.entries(clicks)) {
    const rows = Object.entries(queries).map(([query, count]) => ({ query, ...row(count) }));
    replaceQueryPartition(store, { ...day(date), filterScope: 'unfiltered', rows });
  }
}

// The 99 clicks on 31 December and 5 January lie just outside the windows and would upset the sums
// of up1 if a bound slipped by a day. Both vanished and appeared would lead the list if a missing
// row counted as 0.
test('the largest gains and losses are found among queries with rows in both windows', () => {
  const store = temporaryWarehouse();
  storeQueries(store, {
    '2025-12-31': { up1: 99 },
    '2026-01-01': { up1: 1, up2: 1, up3: 1, up9: 1, lost7: 7, same: 5, vanished: 50 },
    '2026-01-02': { up1: 1 },
    '2026-01-03': { up1: 3, up2: 3, up3: 4, up9: 10, lost7: 0, same: 3, appeared: 50 },
    '2026-01-04': { same: 2, up3: 4 },
    '2026-01-05': { up1: 99 },
  });
  const keys = (more: object) =>
    getSearchMovements(store, 'site', 'query', { ...options, ...more }).map((m) => m.key);
  // The limit holds for gains and losses separately, so 1 gives two rows: up9 with 10 - 1 = 9, and
  // lost7 with 0 - 7 = -7.
  expect(getSearchMovements(store, 'site', 'query', { ...options, limit: 1 })).toEqual([
    {
      key: 'up9',
      previous_clicks: 1,
      previous_impressions: 10,
      previous_weighted_position: 20,
      current_clicks: 10,
      current_impressions: 10,
      current_weighted_position: 20,
    },
    expect.objectContaining({ key: 'lost7', previous_clicks: 7, current_clicks: 0 }),
  ]);
  // up3 gains 3 + 4 - 1 = 7, as much as lost7 loses, and comes first because it was stored first.
  // The query same goes from 5 to 3 + 2 and is left out, having no change.
  expect(keys({ limit: 2 })).toEqual(['up9', 'up3', 'lost7']);
  expect(keys({})).toEqual(['up9', 'up3', 'lost7', 'up2', 'up1']);
  // With 2 January in neither window, the first query gains as much as the second and comes before it.
  expect(keys({ previousEndDate: '2026-01-01' })).toEqual(['up9', 'up3', 'lost7', 'up1', 'up2']);
  expect(getSearchMovements(store, 'unknown', 'query', options)).toEqual([]);
});

test('the searches that brought most clicks in both windows are found, also with rows in one only', () => {
  const store = temporaryWarehouse();
  storeQueries(store, {
    '2026-01-01': { drains: 5, taps: 2, never: 0, toilets: 1 },
    '2026-01-02': { drains: 4 },
    '2026-01-04': { taps: 3, new: 9 },
  });
  const sourceId = readSourceId(store, 'site')!;
  // Over both windows drains and new have 9 clicks each, taps 2 + 3 = 5 and toilets 1, so the
  // limit of 2 cuts off taps. The tie goes to drains, which was stored first.
  const found = getClickedSearches(
    store,
    { siteUid: 'site', sourceId, filterScope: 'unfiltered' },
    windows,
    2,
  );
  const kept = found.map((row) => [
    row.key,
    row.previous_clicks,
    row.current_clicks,
    row.current_impressions,
  ]);
  expect(kept).toEqual([
    ['drains', 9, 0, 0],
    ['new', 0, 9, 10],
  ]);
});

test('a page without rows in one of the windows has not moved', () => {
  const store = temporaryWarehouse();
  replacePagePartition(store, {
    ...day('2026-01-01'),
    rows: [
      { page: '/a', ...row(1) },
      { page: '/b', ...row(2) },
    ],
  });
  replacePagePartition(store, {
    ...day('2026-01-04'),
    rows: [
      { page: '/a', ...row(0) },
      { page: '/c', ...row(3) },
    ],
  });
  const moved = expect.objectContaining({ key: '/a', previous_clicks: 1, current_clicks: 0 });
  // Only /a has rows in both windows; its 0 on 4 January is a measured row and makes a loss of 1.
  // /b lacks the current window, /c the previous one, and /d was never stored.
  expect(getExactPageMovements(store, 'site', ['/a', '/b', '/c', '/d'], windows)).toEqual([moved]);
  expect(getExactPageMovement(store, 'site', '/a', windows)).toEqual(moved);
  expect(getExactPageMovement(store, 'site', '/c', windows)).toBeNull();
  expect(getSearchMovements(store, 'site', 'page', options)).toEqual([moved]);
});

test('each page shows the three queries that lost it most clicks', () => {
  const store = temporaryWarehouse();
  const rows = (page: string, clicks: Record<string, number>) =>
    Object.entries(clicks).map(([query, count]) => ({ query, page, ...row(count) }));
  replaceQueryPagePartition(store, {
    ...day('2026-01-01'),
    rows: [
      ...rows('/b', { a: 5, b: 9, c: 5, d: 5, e: 6, gone: 99 }),
      ...rows('/a', { a: 2 }),
      ...rows('/x', { a: 9 }),
    ],
  });
  replaceQueryPagePartition(store, {
    ...day('2026-01-03'),
    rows: [...rows('/b', { a: 0, b: 0, c: 0, d: 0, e: 7 }), ...rows('/a', { a: 1 }), ...rows('/x', { a: 0 })],
  });
  // For /b the losses are b with 9, then a, c and d with 5 each, of which d falls off as the
  // fourth. e gained, and gone has no current row to compare with. /b comes before /a although
  // asked for second, because it was stored first.
  const losses = getPageQueryLosses(store, 'site', ['/a', '/b'], windows);
  expect(losses.map((loss) => [loss.page_url, loss.key, loss.previous_clicks, loss.current_clicks])).toEqual([
    ['/b', 'b', 9, 0],
    ['/b', 'a', 5, 0],
    ['/b', 'c', 5, 0],
    ['/a', 'a', 2, 1],
  ]);
});
