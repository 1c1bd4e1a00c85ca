import { expect, test } from 'vitest';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { replaceQueryPagePartition, replaceQueryPartition } from './partitions.ts';
import {
  getWatchedSearchRows,
  getWindowPages,
  getWindowQueries,
  getWindowQueryPages,
  queryUrlsByImpressions,
} from './window-figures.ts';

const [start, end] = ['2026-01-01', '2026-01-03'] as const;
const filterScope = 'unfiltered';
const day = (date: string) => ({ siteUid: 'site', date, dataState: 'final' });

test('positions weigh by impressions, and whole final days can be read alone', () => {
  const store = temporaryWarehouse();
  const rows = (clicks: number, impressions: number, position: number) => [
    { query: 'drain', clicks, impressions, position },
    { query: 'unseen', clicks: 0, impressions: 0, position },
  ];
  replaceQueryPartition(store, { ...day('2026-01-01'), filterScope, rows: rows(1, 10, 2) });
  replaceQueryPartition(store, { ...day('2026-01-02'), filterScope, rows: rows(2, 30, 6), truncated: true });
  replaceQueryPartition(store, {
    ...day('2026-01-03'),
    filterScope,
    rows: rows(0, 0, 7),
    finalAtFetch: false,
  });
  replaceQueryPartition(store, { ...day('2026-01-04'), filterScope, rows: rows(9, 9, 9) });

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
  expect(watched.sort((a, b) => b.clicks - a.clicks)).toEqual([
    { key: 'drain', observedDays: 3, clicks: 3, impressions: 40, position: 5 },
    { key: 'unseen', observedDays: 3, clicks: 0, impressions: 0, position: null },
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
  expect(pages).toEqual([
    ['a', '/strong', 9],
    ['a', '/weak', 4],
    ['b', '/b', 5],
  ]);
  expect(getWindowQueryPages(store, 'site', start, end).map((pair) => pair.impressions)).toEqual([
    9, 5, 4, 0,
  ]);

  expect([...queryUrlsByImpressions(store, 'site', [], start, end)]).toEqual([]);
  expect([...queryUrlsByImpressions(store, 'unknown', [1], start, end)]).toEqual([]);
  expect(getWindowPages(store, 'unknown', start, end)).toEqual([]);
});
