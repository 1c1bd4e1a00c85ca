/*
 * Checks the daily read functions against a temporary warehouse that is filled through the storage
 * layer's own write functions. The first test stores four days that differ in what was collected
 * and compares their reconciliation rows with figures worked out by hand. The second stores one
 * day under two sources of a site, then checks that a read keeps to one source, comes sorted and
 * obeys its filters. Each test opens its own store, so neither depends on the other.
 */
import { expect, test } from 'vitest';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import {
  getDailyPageRows,
  getDailyReconciliation,
  getDailySegments,
  getDailySiteTotals,
} from './daily-figures.ts';
import { replaceDayBundle } from './day-bundle.ts';
import { replacePagePartition, replaceSitePartition } from './partitions.ts';
import { activateSource } from './sources.ts';

const range = { startDate: '2026-01-01', endDate: '2026-01-31' };
const day = (date: string) => ({ siteUid: 'site', date, dataState: 'final' });
const total = { clicks: 10, impressions: 100, position: 4 };

test('what the listed queries leave of a total is known only where queries were collected', () => {
  const store = temporaryWarehouse();
  const filterScope = 'country:aus';
  const propertyAnchor = { filterScope, row: total };
  const rows = [
    { query: 'drain', clicks: 3, impressions: 30, position: 2 },
    { query: 'plumber', clicks: 4, impressions: 20, position: 2 },
  ];
  const page = { page: 'https://example.com.au/', clicks: 11, impressions: 99, position: 3 };
  // The page total has 12 clicks against the property's 10, so mixing them up would show. Queries
  // are stored under the country and pages without a scope, yet both must meet in one row.
  replaceDayBundle(store, {
    ...day('2026-01-01'),
    propertyAnchor,
    pageAnchor: { row: { ...total, clicks: 12 } },
    queries: { filterScope, rows },
    pages: { rows: [page, { ...page, page: 'https://example.com.au/contact' }] },
  });
  // An empty list counts as collected and must give 0; the next day leaves queries out and must
  // give null.
  replaceDayBundle(store, { ...day('2026-01-02'), propertyAnchor, queries: { filterScope, rows: [] } });
  replaceDayBundle(store, { ...day('2026-01-03'), propertyAnchor });
  // A page total alone makes no row, so this day must not turn up among `others`.
  replaceSitePartition(store, { ...day('2026-01-04'), anchorKind: 'page', row: total });

  const [listed, empty, unknown, ...others] = getDailyReconciliation(store, 'site', range);
  expect(others).toEqual([]);
  // The queries add up to 3 + 4 = 7 clicks, which leaves 10 - 7 = 3. Two pages of 11 clicks make
  // 22, which is not capped at the page total of 12.
  expect(listed).toMatchObject({
    property_clicks: 10,
    page_anchor_clicks: 12,
    attributed_query_clicks: 7,
    attributed_query_impressions: 50,
    attributed_query_count: 2,
    queries_truncated: 0,
    unattributed_clicks: 3,
    unattributed_impressions: 50,
    unfiltered_page_clicks: 22,
    unfiltered_page_impressions: 198,
    unfiltered_page_count: 2,
  });
  expect(empty).toMatchObject({
    page_anchor_clicks: null,
    attributed_query_clicks: 0,
    attributed_query_count: 0,
    unattributed_clicks: 10,
    unfiltered_page_clicks: null,
  });
  expect(unknown).toMatchObject({
    property_clicks: 10,
    attributed_query_clicks: null,
    attributed_query_count: null,
    unattributed_clicks: null,
    unattributed_impressions: null,
  });
  expect(() => getDailyReconciliation(store, 'site', { ...range, endDate: 'today' })).toThrow(
    'Invalid GSC partition date "today"; expected YYYY-MM-DD.',
  );
});

test('daily figures come from one source, in order', () => {
  const store = temporaryWarehouse();
  const page = { page: 'https://example.com.au/', ...total };
  activateSource(store, 'site', 'https://example.com.au/');
  replacePagePartition(store, { ...day('2026-01-01'), rows: [page] });
  activateSource(store, 'site', 'sc-domain:example.com.au');
  // The later day is written first, so sorted results can't come from the order of writing.
  for (const date of ['2026-01-02', '2026-01-01']) {
    replaceDayBundle(store, {
      ...day(date),
      propertyAnchor: { filterScope: 'unfiltered', row: total },
      pageAnchor: { row: total },
      pages: { rows: [page] },
    });
  }
  const totals = (options?: Parameters<typeof getDailySiteTotals>[2]) =>
    getDailySiteTotals(store, 'site', options).map((row) => `${row.date} ${row.anchor_kind}`);
  expect(totals()).toEqual([
    '2026-01-01 page',
    '2026-01-01 property',
    '2026-01-02 page',
    '2026-01-02 property',
  ]);
  // An empty end date leaves the range open instead of matching nothing.
  expect(totals({ startDate: '2026-01-02', endDate: '', anchorKind: 'property' })).toEqual([
    '2026-01-02 property',
  ]);
  expect(totals({ filterScope: 'country:aus' })).toEqual([]);
  expect(getDailyPageRows(store, 'site', range.startDate, range.endDate)).toEqual([
    { date: '2026-01-01', ...page },
    { date: '2026-01-02', ...page },
  ]);
  // The source activated first holds just 1 January, a day that the default read above must not
  // list twice.
  expect(getDailyPageRows(store, 'site', range.startDate, range.endDate, { sourceId: 1 })).toHaveLength(1);

  expect(getDailySiteTotals(store, 'unknown')).toEqual([]);
  expect(getDailyReconciliation(store, 'unknown', range)).toEqual([]);
  expect(getDailySegments(store, 'unknown', 'rules')).toEqual([]);
});
