/*
 * Checks how keyword figures are stored and chosen. The first two tests write through the store
 * and read back by site and market: figures are shared by all sites of a market, while the tags
 * tell which keywords a site asked for itself. The last needs no database, since it picks among
 * rows already read.
 */
import { expect, test } from 'vitest';
import { selectKeywordMetricsForLocation } from '#dfs/keyword-metrics.ts';
import { spendStore } from '#test/support/spend-store.ts';
import { getKeywordMetricsForSite, type KeywordMetric, upsertKeywordMetric } from './keyword-metrics.ts';

/**
 * The stray spaces and capitals are deliberate: the figures are found again under `plumber perth`.
 */
const metric: KeywordMetric = {
  keyword: ' Plumber   PERTH ',
  locationCode: 2036,
  searchVolume: 2900,
  keywordDifficulty: 23,
  cpc: 14.2,
  mainIntent: 'transactional',
  noData: false,
  updatedAt: '2026-12-01T00:00:00Z',
};

test("a market's figures serve every site, and those of another market none", () => {
  const spend = spendStore();
  upsertKeywordMetric(spend, { ...metric, siteUid: 'site-1' });
  upsertKeywordMetric(spend, { ...metric, keyword: 'gas fitter', siteUid: 'site-2' });
  // The same keyword and site in another market; its volume of 5 must not replace the 2900 read
  // below.
  upsertKeywordMetric(spend, { ...metric, locationCode: 1_000_676, searchVolume: 5, siteUid: 'site-1' });
  const { byKeyword, taggedKeywords } = getKeywordMetricsForSite(spend, 'site-1', 2036);
  expect([...byKeyword.keys()].sort()).toEqual(['gas fitter', 'plumber perth']);
  // The expiry lies 60 days after `updatedAt`.
  expect(byKeyword.get('plumber perth')).toMatchObject({
    search_volume: 2900,
    cpc: 14.2,
    no_data: 0,
    expires_at: '2027-01-30T00:00:00Z',
  });
  expect(taggedKeywords).toEqual(new Set(['plumber perth']));
});

test('a keyword without data loses its earlier figures', () => {
  const spend = spendStore();
  upsertKeywordMetric(spend, metric);
  // Spelt differently but normalised to the same key, so it replaces the earlier row. The figures
  // passed along with `noData` are dropped.
  upsertKeywordMetric(spend, { ...metric, keyword: 'plumber perth', noData: true });
  const row = getKeywordMetricsForSite(spend, 'site-1', 2036).byKeyword.get('plumber perth');
  const figures = { search_volume: null, keyword_difficulty: null, cpc: null, main_intent: null };
  expect(row).toMatchObject({ ...figures, no_data: 1 });
});

test('the newest figures of a keyword are chosen, the later ones in the list on a tie', () => {
  // The index serves as search volume to tell the rows apart; the first and last tie on date.
  const rows = ['2026-12-02', '2026-12-01', '2026-12-02'].map((updated_at, index) => ({
    keyword_norm: 'plumber',
    location_code: 2036,
    language_code: 'en',
    search_volume: index,
    keyword_difficulty: null,
    cpc: null,
    main_intent: null,
    no_data: 0 as const,
    source_cache_key: null,
    updated_at,
    expires_at: '',
  }));
  const chosen = selectKeywordMetricsForLocation(rows, { locationCode: 2036 });
  expect(chosen.get('plumber')).toBe(rows[2]);
});
