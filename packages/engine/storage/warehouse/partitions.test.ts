/*
 * Writes partitions one at a time and as a day bundle, then compares the stored figures with the
 * partition log. The two are checked together because an empty partition leaves no figures, and
 * only its log entry tells that it was collected. Each write replaces what its partition held
 * before, and a refused one must change neither the figures nor the log.
 */
import { expect, test } from 'vitest';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { all } from '../query.ts';
import { type DayBundleInput, replaceDayBundle } from './day-bundle.ts';
import { getPartitionLog } from './partition-log.ts';
import { type QueryRow, replaceQueryPartition, replaceSitePartition } from './partitions.ts';

const day = { siteUid: 'site', date: '2026-01-01', dataState: 'final' };
const figures = { clicks: 1, impressions: 10, position: 2.5 };

/**
 * Reads through the resolved view, which gives the query text, and sorts by id so that queries
 * come in the order in which they were first stored.
 */
function storedQueries(store: ReturnType<typeof temporaryWarehouse>) {
  return all(
    store.db,
    `SELECT query_text AS query, filter_scope, clicks, impressions, position
     FROM v_gsc_daily_query_resolved ORDER BY query_id`,
  );
}

test('a partition takes the place of all that was stored for it, and an empty one is a measured zero', () => {
  const store = temporaryWarehouse();
  // The scope is given with spaces around it and is expected back trimmed, in the figures and in
  // the log.
  const write = (rows: QueryRow[]) =>
    replaceQueryPartition(store, { ...day, filterScope: ' country:aus ', rows, pagesRead: 2 });
  write([{ query: 'old', ...figures }]);
  // The second " Plumber " overwrites the first, so 7 clicks remain and not 2.5 or a sum. Its
  // spaces and capital are kept. The 2.4 clicks of drain are stored as 2, and its position of 0 is
  // allowed.
  const rows = [
    { query: ' Plumber ', ...figures, clicks: 2.5 },
    { query: 'drain', ...figures, clicks: 2.4, position: 0 },
    { query: ' Plumber ', ...figures, clicks: 7 },
  ];
  expect(write(rows)).toBe(3);
  const scope = { filter_scope: 'country:aus' };
  expect(storedQueries(store)).toEqual([
    { query: ' Plumber ', ...scope, ...figures, clicks: 7 },
    { query: 'drain', ...scope, ...figures, clicks: 2, position: 0 },
  ]);
  // `row_count` is the number of rows handed in, 3 here, although the repeated query leaves only
  // two stored.
  expect(getPartitionLog(store, 1)).toMatchObject([
    {
      ...scope,
      grain: 'query',
      row_count: 3,
      truncated: 0,
      pages_read: 2,
      final_at_fetch: 1,
      origin: 'fetched',
    },
  ]);

  // An empty write clears the earlier rows and sets the log entry to 0 instead of removing it.
  expect(write([])).toBe(0);
  expect(storedQueries(store)).toEqual([]);
  expect(getPartitionLog(store, 1)).toMatchObject([{ ...scope, grain: 'query', row_count: 0 }]);
});

test('a total is kept for each anchor, and goes when the day has none', () => {
  const store = temporaryWarehouse();
  const page = { ...day, anchorKind: 'page' } as const;
  const fetchedAt = '2026-01-09T00:00:00Z';
  // The page anchor is given no scope and is stored as unfiltered, the only one it accepts.
  replaceSitePartition(store, { ...page, row: figures, fetchedAt });
  replaceSitePartition(store, { ...day, anchorKind: 'property', filterScope: 'unfiltered', row: figures });
  expect(all(store.db, 'SELECT * FROM gsc_daily_site')).toMatchObject([
    { filter_scope: 'unfiltered', anchor_kind: 'page', ...figures, fetched_at: fetchedAt },
    { anchor_kind: 'property' },
  ]);
  // Without a `row` the total of this anchor is deleted and logged with 0 rows; the property's
  // total for the same day stays.
  replaceSitePartition(store, { ...page, finalAtFetch: false });
  expect(all(store.db, 'SELECT anchor_kind FROM gsc_daily_site')).toEqual([{ anchor_kind: 'property' }]);
  expect(getPartitionLog(store, 1)).toMatchObject([
    { grain: 'page_anchor', row_count: 0, final_at_fetch: 0 },
    { grain: 'property_anchor', row_count: 1 },
  ]);
});

test('what is no final, real measure is refused and leaves the partition as it was', () => {
  const store = temporaryWarehouse();
  const good = { ...day, filterScope: 'unfiltered', rows: [{ query: 'drain', ...figures }] };
  replaceQueryPartition(store, good);
  const before = [storedQueries(store), getPartitionLog(store, 1)];
  // Puts the changed row after a good one, so that a single bad row has to refuse the whole
  // partition.
  const withRow = (row: Partial<QueryRow>) => ({
    ...good,
    rows: [...good.rows, { ...good.rows[0]!, ...row }],
  });
  for (const [input, message] of [
    [{ ...good, dataState: 'all' }, 'only accepts dataState "final" partitions (received "all")'],
    [{ ...good, date: '2026-1-01' }, 'Invalid GSC partition date "2026-1-01"'],
    [{ ...good, filterScope: ' ' }, 'GSC filter_scope must be non-empty.'],
    [withRow({ clicks: -1 }), 'Invalid clicks in gsc_daily_query(2026-01-01).'],
    [withRow({ impressions: Number.POSITIVE_INFINITY }), 'Invalid impressions in'],
    [withRow({ position: Number.NaN }), 'Invalid position in'],
    [withRow({ query: ' ' }), 'GSC query text must be non-empty.'],
    [withRow({ query: ' __Anonymized_rest' }), 'Refusing synthetic sentinel query " __Anonymized_rest"'],
    [withRow({ query: '__unattributed' }), 'Refusing synthetic sentinel query'],
  ] as const) {
    // The expected message doubles as the label of the assertion, which tells the cases of this
    // loop apart when one fails.
    expect(() => replaceQueryPartition(store, input), message).toThrow(
      expect.objectContaining({ code: 'invalid_input', message: expect.stringContaining(message) }),
    );
    expect([storedQueries(store), getPartitionLog(store, 1)]).toEqual(before);
  }
  // The second scope differs from the accepted one by a space only, and this check does not trim.
  for (const filterScope of ['country:aus', ' unfiltered']) {
    expect(() => replaceSitePartition(store, { ...day, anchorKind: 'page', filterScope })).toThrow(
      `gsc_daily_site (page anchor) requires filter_scope = "unfiltered" (received "${filterScope}")`,
    );
  }
  // The sentinel is refused only at the start of a query, so this one is stored beside the good
  // row.
  expect(replaceQueryPartition(store, withRow({ query: 'anonymised __unattributed' }))).toBe(2);
});

test('a day bundle is stored and logged whole, or not at all', () => {
  const store = temporaryWarehouse();
  const filterScope = 'country:aus';
  // The entries in `partitions` give the truncation and page count for figures of the same kind
  // and scope. Two are for queries, and only the one for country:aus fits the rows that
  // `withQuery` adds.
  const bundle: DayBundleInput = {
    ...day,
    finalAtFetch: false,
    partitions: [
      { kind: 'query', filterScope: 'unfiltered', truncated: true, pages: 9 },
      { kind: 'query', filterScope, truncated: true, pages: 3 },
      { kind: 'page', filterScope: 'unfiltered', pages: 1 },
    ],
    propertyAnchor: { filterScope, row: figures },
    pageAnchor: {},
    pages: { rows: [{ page: 'https://example.com.au/', ...figures }] },
    queryPages: { rows: [{ query: 'drain', page: 'https://example.com.au/', ...figures }] },
  };
  const withQuery = (query: string) => ({
    ...bundle,
    queries: { filterScope, rows: [{ query, ...figures }] },
  });

  // The blank query fails the whole bundle: neither the property's total nor even the source of
  // the site may remain.
  expect(() => replaceDayBundle(store, withQuery(' '))).toThrow('GSC query text must be non-empty.');
  expect(all(store.db, 'SELECT * FROM gsc_daily_site')).toEqual([]);
  expect(all(store.db, 'SELECT * FROM gsc_sources')).toEqual([]);

  expect(replaceDayBundle(store, withQuery('drain'))).toEqual({
    sourceId: 1,
    queriesInserted: 1,
    pagesInserted: 1,
    queryPagesInserted: 1,
  });
  const log = getPartitionLog(store, 1);
  // The queries take 3 pages from their own scope, not the 9 of the unfiltered entry. The query
  // pages have no entry and get 0 and null, and the empty page anchor is logged with 0 rows. The
  // log sorts by scope, then grain.
  expect(
    log.map((row) => [row.filter_scope, row.grain, row.row_count, row.truncated, row.pages_read]),
  ).toEqual([
    [filterScope, 'property_anchor', 1, 0, null],
    [filterScope, 'query', 1, 1, 3],
    ['unfiltered', 'page', 1, 0, 1],
    ['unfiltered', 'page_anchor', 0, 0, null],
    ['unfiltered', 'query_page', 1, 0, null],
  ]);
  // One distinct value means that all five entries share the same fetch time and final flag.
  expect(new Set(log.map((row) => `${row.final_at_fetch} ${row.fetched_at}`)).size).toBe(1);
});
