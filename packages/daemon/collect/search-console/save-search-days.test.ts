import { expect, test } from 'vitest';
import { all } from '#engine/storage/query.ts';
import { datesListedEarlier } from '#engine/storage/warehouse/coverage.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { workspaceStore } from '#test/support/workspace-store.ts';
import { saveSearchDays } from './save-search-days.ts';

test('a day that is refused leaves none of its texts behind for the days after it', () => {
  const gsc = temporaryWarehouse();
  const workspace = workspaceStore();
  const { source } = activateSource(gsc, 'site', 'sc-domain:northside.example.com');
  const total = { clicks: 1, impressions: 9, position: 3 };
  const save = (date: string, query: string, clicks = 1) => {
    const answer = Buffer.from(JSON.stringify({ rows: [{ keys: [query], ...total, clicks }] }));
    const nothing = { answers: [], rowCount: 0 };
    const day = { date, propertyTotal: total, pageTotal: null, pages: nothing, queryPages: nothing };
    return saveSearchDays(
      { gsc, workspace, dataDir: '' },
      {
        siteUid: 'site',
        sourceId: source!.source_id,
        filterScope: UNFILTERED,
        fetchedAt: '2026-12-01T00:00:00.000Z',
        settledThrough: date,
        days: [{ ...day, queries: { answers: [answer], rowCount: 1 } }],
      },
    );
  };
  expect(save('2026-11-01', 'plumber')).toEqual([]);
  expect(save('2026-11-02', 'blocked drain', -1)).toHaveLength(1);
  expect(save('2026-11-03', 'hot water')).toEqual([]);
  expect(save('2026-11-04', 'blocked drain')).toEqual([]);
  expect(save('2026-11-05', 'plumber')).toEqual([]);

  const stored = all(
    gsc.db,
    'SELECT date, query_text FROM gsc_daily_query JOIN gsc_queries USING (query_id) ORDER BY date',
  );
  expect(stored).toEqual([
    { date: '2026-11-01', query_text: 'plumber' },
    { date: '2026-11-03', query_text: 'hot water' },
    { date: '2026-11-04', query_text: 'blocked drain' },
    { date: '2026-11-05', query_text: 'plumber' },
  ]);
});

test('what Google has listed of a day stays when it corrects the total and lists nothing', () => {
  const gsc = temporaryWarehouse();
  const workspace = workspaceStore();
  const { source } = activateSource(gsc, 'site', 'sc-domain:northside.example.com');
  const nothing = { answers: [], rowCount: 0 };
  const save = (fetchedAt: string, clicks: number, ...keys: string[][]) => {
    const total = { clicks, impressions: 90, position: 3 };
    const [queries = nothing, pages = nothing, queryPages = nothing] = keys.map((each) => ({
      answers: [Buffer.from(JSON.stringify({ rows: [{ keys: each, ...total }] }))],
      rowCount: 1,
    }));
    const day = { date: '2026-11-01', propertyTotal: total, pageTotal: total, queries, pages, queryPages };
    const more = { filterScope: UNFILTERED, fetchedAt, settledThrough: day.date };
    const fetched = { siteUid: 'site', sourceId: source!.source_id, ...more, days: [day] };
    expect(saveSearchDays({ gsc, workspace, dataDir: '' }, fetched)).toEqual([]);
  };
  const page = 'https://northside.example.com/';
  save('2026-11-04T00:00:00Z', 4, ['plumber'], [page], ['plumber', page]);
  save('2026-11-05T00:00:00Z', 5);
  const clicks = all(
    gsc.db,
    `SELECT total.clicks AS total, query.clicks AS query, page.clicks AS page, both.clicks AS both
     FROM gsc_daily_site AS total LEFT JOIN gsc_daily_query AS query USING (date)
       LEFT JOIN gsc_daily_page AS page USING (date) LEFT JOIN gsc_daily_query_page AS both USING (date)
     WHERE anchor_kind = 'property'`,
  );
  expect(clicks).toEqual([{ total: 5, query: 4, page: 4, both: 4 }]);
  // It is read again until Google lists them.
  const corrected = () => {
    const days = { startDate: '2026-11-01', endDate: '2026-11-01' };
    return [...datesListedEarlier(gsc, source!.source_id, days, '2026-12-01T00:00:00Z')];
  };
  expect(corrected()).toEqual(['2026-11-01']);
  save('2026-11-06T00:00:00Z', 5, ['plumber'], [page], ['plumber', page]);
  expect(corrected()).toEqual([]);
});
