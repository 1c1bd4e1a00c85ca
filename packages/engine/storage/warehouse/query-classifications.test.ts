/*
 * Stores one day of four queries, classifies them under two rulesets, and follows the results
 * through reclassifying, summing by segment and deleting. The steps build on one store, so their
 * order matters.
 */
import { expect, test } from 'vitest';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { getDailySegments } from './daily-figures.ts';
import { replaceQueryPartition } from './partitions.ts';
import {
  deleteStaleClassifications,
  getUnclassifiedQueries,
  type QueryClassificationItem,
  upsertQueryClassifications,
} from './query-classifications.ts';

test("each ruleset classifies a site's queries once, and their figures add up by segment", () => {
  const store = temporaryWarehouse();
  const rows = [
    { query: 'acme plumbing', clicks: 4, impressions: 10, position: 1 },
    { query: 'acme reviews', clicks: 1, impressions: 30, position: 3 },
    { query: 'plumber perth', clicks: 0, impressions: 0, position: 8 },
    { query: 'how to fix a tap', clicks: 9, impressions: 90, position: 5 },
  ];
  const day = { siteUid: 'site', date: '2026-01-01', dataState: 'final', filterScope: 'unfiltered' };
  replaceQueryPartition(store, { ...day, rows });
  const unclassified = (hash: string) =>
    getUnclassifiedQueries(store, 'site', hash).map((row) => row.query_text);
  const items: QueryClassificationItem[] = [
    { query: 'acme plumbing', isBrand: true, primarySegment: 'brand' },
    { query: 'acme reviews', isBrand: true, primarySegment: 'core_local', reviewFlags: ['check'] },
    { query: 'plumber perth', isBrand: false, primarySegment: 'core_local' },
  ];
  expect(upsertQueryClassifications(store, 'site', 'new', items)).toBe(3);
  // Classifying a query again overwrites its row: 'acme reviews' moves from core_local to brand,
  // which the sums below rely on.
  expect(upsertQueryClassifications(store, 'site', 'new', [{ ...items[1]!, primarySegment: 'brand' }])).toBe(
    1,
  );
  expect(unclassified('new')).toEqual(['how to fix a tap']);
  // Nothing is classified under 'old' yet, so all four queries are still open there, whatever
  // 'new' holds.
  expect(unclassified('old')).toHaveLength(4);

  upsertQueryClassifications(store, 'site', 'old', items);
  const segments = getDailySegments(store, 'site', 'new', { startDate: '2026-01-01' });
  // Brand has 4 + 1 clicks, and its position is weighted by impressions: (1 × 10 + 3 × 30) / 40 =
  // 2.5, where a plain mean would give 2. 'plumber perth' has no impressions to weigh by, hence
  // null. The unclassified query's 9 clicks appear in neither segment.
  expect(segments).toMatchObject([
    {
      primary_segment: 'brand',
      is_brand: 1,
      clicks: 5,
      impressions: 40,
      query_count: 2,
      weighted_position: 2.5,
    },
    { primary_segment: 'core_local', is_brand: 0, clicks: 0, query_count: 1, weighted_position: null },
  ]);
  expect(deleteStaleClassifications(store, 'site', 'new')).toBe(3);
  expect(getDailySegments(store, 'site', 'old')).toEqual([]);
  expect(getDailySegments(store, 'site', 'new')).toEqual(segments);

  expect(upsertQueryClassifications(store, 'site', 'new', [])).toBe(0);
  // The hash is checked before the empty list returns early, so a blank one throws even with
  // nothing to store.
  expect(() => upsertQueryClassifications(store, 'site', ' ', [])).toThrow('rulesetHash must be non-empty.');
});
