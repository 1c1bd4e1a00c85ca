/*
 * Writes daily partitions into a temporary warehouse and reads them back as sums over a window of
 * three days. The tests work out weighted positions by hand, check the order of rows and what is
 * left out, and read two row-by-row results at once. Sites without a source give empty results
 * instead of errors.
 */
import { expect, test } from 'vitest';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { replacePagePartition, replaceQueryPagePartition, replaceQueryPartition } from './partitions.ts';
import {
  getWatchedSearchRows,
  getWindowPages,
  getWindowQueries,
  getWindowQueryPages,
  queryUrlsByImpressions,
} from './window-figures.ts';

/**
 * Both ends belong to the window. Several tests also write 4 January, which must not count.
 */
const [start, end] = ['2026-01-01', '2026-01-03'] as const;
const filterScope = 'unfiltered';
const day = (date: string) => ({ siteUid: 'site', date, dataState: 'final' });

test('positions weigh by impressions, and whole final days can be read alone', () => {
  const store = temporaryWarehouse();
  const rows = (clicks: number, impressions: number, position: number) => [
    { query: 'drain', clicks, impressions, position },
    { query: 'unseen', clicks: 0, impressions: 0, position },
  ];
  // Of the three days in the window, only this one is both final and whole: the second is
  // truncated and the third was not final when fetched.
  replaceQueryPartition(store, { ...day('2026-01-01'), filterScope, rows: rows(1, 10, 2) });
  replaceQueryPartition(store, { ...day('2026-01-02'), filterScope, rows: rows(2, 30, 6), truncated: true });
  replaceQueryPartition(store, {
    ...day('2026-01-03'),
    filterScope,
    rows: rows(0, 0, 7),
    finalAtFetch: false,
  });
  replaceQueryPartition(store, { ...day('2026-01-04'), filterScope, rows: rows(9, 9, 9) });

  // For "drain", (2 × 10 + 6 × 30 + 7 × 0) / 40 = 5. "unseen" has no impressions to weigh by, so
  // it gets the plain mean, (2 + 6 + 7) / 3 = 5.
  expect(getWindowQueries(store, 'site', start, end)).toEqual([
    { query_id: 1, query_text: 'drain', clicks: 3, impressions: 40, position: 5 },
    { query_id: 2, query_text: 'unseen', clicks: 0, impressions: 0, position: 5 },
  ]);
  expect(getWindowQueries(store, 'site', start, end, filterScope, { finalOnly: true })).toMatchObject([
    { query_text: 'drain', clicks: 1, impressions: 10, position: 2 },
    { query_text: 'unseen', position: 2 },
  ]);
  const watched = getWatchedSearchRows(
    store,
    'site',
    1,
    'query',
    ['unseen', 'drain', 'Drain', 'withheld'],
    start,
    end,
    filterScope,
  );
  // The query promises no order, hence the sorting. "Drain" and "withheld" match no stored text
  // and are absent, not 0. "unseen" has a row on all three days, but its position is null because
  // watched rows have no plain mean to fall back on.
  expect(watched.sort((a, b) => b.clicks - a.clicks)).toEqual([
    { key: 'drain', observedDays: 3, clicks: 3, impressions: 40, position: 5 },
    { key: 'unseen', observedDays: 3, clicks: 0, impressions: 0, position: null },
  ]);
});

test('pages add up over the window, most clicks first', () => {
  const store = temporaryWarehouse();
  const row = (page: string, clicks: number, position: number) => ({
    page,
    clicks,
    impressions: 10,
    position,
  });
  replacePagePartition(store, { ...day('2026-01-01'), rows: [row('/a', 1, 2), row('/b', 2, 9)] });
  replacePagePartition(store, { ...day('2026-01-03'), rows: [row('/a', 4, 4)] });
  replacePagePartition(store, { ...day('2026-01-04'), rows: [row('/b', 9, 1)] });
  // Page `/a` stands at (2 × 10 + 4 × 10) / 20 = 3. Were 4 January counted, `/b` would have 11
  // clicks and come first.
  expect(getWindowPages(store, 'site', start, end)).toEqual([
    { page_id: 1, page_url: '/a', clicks: 5, impressions: 20, position: 3 },
    { page_id: 2, page_url: '/b', clicks: 2, impressions: 10, position: 9 },
  ]);
});

test('the pages of a query come strongest first, one by one', () => {
  const store = temporaryWarehouse();
  const row = (query: string, page: string, impressions: number) => ({
    query,
    page,
    clicks: 0,
    impressions,
    position: 1,
  });
  const rows = [row('a', '/weak', 1), row('b', '/b', 5), row('a', '/strong', 9), row('a', '/unseen', 0)];
  replaceQueryPagePartition(store, { ...day('2026-01-01'), rows });
  replaceQueryPagePartition(store, { ...day('2026-01-02'), rows: [row('a', '/weak', 3)] });

  const pages = [];
  for (const { query_text, page_url, impressions } of queryUrlsByImpressions(
    store,
    'site',
    [2, 1],
    start,
    end,
  )) {
    pages.push([query_text, page_url, impressions]);
    // A second reading, given up half-way, leaves the first one alone.
    for (const _ of queryUrlsByImpressions(store, 'site', [1], start, end)) break;
  }
  // Rows go by query id, not in the order asked for (2, 1). `/weak` adds up 1 + 3 over two days,
  // and `/unseen` is dropped for having no impressions.
  expect(pages).toEqual([
    ['a', '/strong', 9],
    ['a', '/weak', 4],
    ['b', '/b', 5],
  ]);
  // Here strength orders all pairs together, whatever their query, and the pair without
  // impressions stays.
  expect(getWindowQueryPages(store, 'site', start, end).map((pair) => pair.impressions)).toEqual([
    9, 5, 4, 0,
  ]);

  expect([...queryUrlsByImpressions(store, 'site', [], start, end)]).toEqual([]);
  expect([...queryUrlsByImpressions(store, 'unknown', [1], start, end)]).toEqual([]);
  expect(getWindowPages(store, 'unknown', start, end)).toEqual([]);
});
