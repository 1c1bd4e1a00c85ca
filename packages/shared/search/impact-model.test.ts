/*
 * Checks the path from search rows to an estimate: which rows qualify, how pages are ranked, how
 * chosen pages are added up without counting a query twice, and which target rates may be used.
 */
import { expect, test } from 'vitest';
import { type ImpactRow, impactCohort, impactEstimate, impactTargets, radarPages } from './impact-model.ts';

const TEN = { position: 10, ctr: 0.07, sample: null };

/**
 * The defaults qualify by themselves, so in the table below only the overridden field decides.
 */
const row = (query: string, pageUrl: string, more: Partial<ImpactRow> = {}): ImpactRow => ({
  query,
  pageUrl,
  segment: 'core_local',
  position: 12,
  impressions: 100,
  clicks: 2,
  ...more,
});

test.each<[string, Partial<ImpactRow>, boolean]>([
  ['position 10', { position: 10 }, false],
  ['position 10.01', { position: 10.01 }, true],
  ['position 20', { position: 20 }, true],
  ['position 20.01', { position: 20.01 }, false],
  ['no position', { position: null }, false],
  ['the brand', { segment: 'brand' }, false],
  ['more clicks than impressions', { clicks: 101 }, false],
  ['too few impressions', { impressions: 7 }, false],
  ['just enough impressions', { impressions: 8 }, true],
])('%s counts: %j %s', (_, more, counts) => {
  // The minimum of 7.5 falls between the 7 and 8 impressions of the last two cases.
  expect(radarPages([row('a', '/a', more)], TEN, 7.5)).toHaveLength(counts ? 1 : 0);
});

test('a rate that is met exactly is neither gain nor loss', () => {
  expect(impactEstimate({ impressions: 100, clicks: 7 }, TEN)).toEqual({ modelled: 7, change: 0 });
  expect(impactEstimate({ impressions: 0, clicks: 0 }, TEN)).toBeNull();
});

test('a query that two chosen pages share counts for neither, and a frozen page is never chosen', () => {
  const pages = radarPages(
    [
      row('Hot  Water', '/a'),
      row('pumps', '/a'),
      row('hot water ', '/b', { impressions: 300 }),
      row('leaks', '/c', { frozenUntil: '2026-12-24', impressions: 9000 }),
    ],
    TEN,
  );
  // At 7% '/b' gains 21 − 2 = 19 clicks and '/a' gains 14 − 4 = 10. '/c' would gain most, but is
  // frozen and so comes last.
  expect(pages.map(({ url }) => url)).toEqual(['/b', '/a', '/c']);
  const cohort = impactCohort(pages, new Set(['/a', '/b', '/c', '/gone']));
  // Both spellings of "hot water" share one key, which leaves only "pumps" to count. '/gone'
  // matches no page and adds nothing.
  expect(cohort).toMatchObject({ clicks: 2, impressions: 100, queries: 1, shared: 1, frozen: 1 });
  expect(cohort.contributions).toEqual([
    { url: '/b', queries: 0, excluded: 1, impressions: 0, clicks: 0 },
    { url: '/a', queries: 1, excluded: 1, impressions: 100, clicks: 2 },
  ]);
});

test('targets need a rate, and a measured one enough impressions', () => {
  const target = (position: number, ctr: number, sample: number | null) => ({ position, ctr, sample });
  // Position 3 isn't among those offered, 1.2 is no possible rate, and 199 falls one short. A rate
  // of 0 is valid.
  const targets = [target(3, 0.1, null), target(5, 1.2, null), target(8, 0, 200), target(10, 0.02, 199)];
  expect(impactTargets({ targets, minCtrSample: 200 }).map(({ position }) => position)).toEqual([8]);
});
