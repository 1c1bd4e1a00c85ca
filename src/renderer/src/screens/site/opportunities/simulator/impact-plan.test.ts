/*
 * Covers the number formats of the simulator and the text of the plan. The plan test runs the real
 * grouping and cohort functions over four rows, so it also pins down how shared queries and held
 * pages are left out before the text is written.
 */
import { expect, test } from 'vitest';
import { type ImpactRow, impactCohort, radarPages } from '#shared/search/impact-model.ts';
import type { OpportunityRadar } from '#shared/search/opportunity-radar.ts';
import { impactPlan } from './impact-plan.ts';
import { impactChange, impactClicks, impactRate } from './impact-words.ts';

test('figures have as many decimals as they need', () => {
  // 41.96 keeps its two decimals because one decimal would turn it into 42, a whole number like an
  // observed count. 12.34 is far enough from 12 to do with one.
  expect([0.00005, 12.00003, 12.04, 12.34, 41.96, 1_041.5].map(impactClicks)).toEqual([
    '<0.0001',
    '12',
    '12.04',
    '12.3',
    '41.96',
    '1,041.5',
  ]);
  expect([0, 77.4, -1.8].map(impactChange)).toEqual(['0', '+77.4', '−1.8']);
  expect([0, 0.0000005, 0.00001234, 0.05].map(impactRate)).toEqual(['0.00%', '<0.0001%', '0.0012%', '5.00%']);
});

test('the plan counts no shared query, and says so', () => {
  const row = (query: string, page: string, clicks = 5): ImpactRow => ({
    query,
    pageUrl: `https://acme.example/${page}`,
    segment: 'core_local',
    position: 12,
    impressions: 100,
    clicks,
  });
  // "Shared" and "shared" count as one query on two pages, so both rows drop out. Page one keeps
  // "a" with 5 clicks in 100 impressions, page two keeps nothing, and page three is held although
  // it is selected. At 7% the 100 impressions make 7 clicks, a change of +2.
  const rows = [row('a', 'one'), row('Shared', 'one'), row('shared', 'two'), row('held', 'three')];
  rows[3]!.frozen = true;
  const target = { position: 8, ctr: 0.07, sample: null };
  const cohort = impactCohort(radarPages(rows, target), new Set(rows.map(({ pageUrl }) => pageUrl)));
  const report = { finalDays: 28, stale: true, minImpressions: 10, minCtrSample: 1_000 } as OpportunityRadar;
  const scope = { property: 'sc-domain:acme.example', filtered: true, dates: '1 – 28', report };
  const plan = impactPlan(scope, cohort, [target], target).split('\n');
  expect(plan.slice(0, 7)).toEqual([
    'SEO impact plan · sc-domain:acme.example',
    'Search Console · All countries · 1 – 28 · 28 final days · Older data · Filter applied',
    'Selected 2 pages. Excluded 1 held page and 1 shared query from both totals.',
    'Observed 5 clicks across 100 impressions (5.00% CTR) for 1 query.',
    '',
    'Scenarios over the same period',
    'Position 8 · 7.00% CTR (Drumel’s assumed rate) · 7 clicks (+2)',
  ]);
  expect(plan).toContain('https://acme.example/one · 1 query · 100 impressions · 5 → 7 clicks (+2)');
  expect(plan).toContain('https://acme.example/two · No unique queries left after exclusions');
  expect(impactPlan(scope, impactCohort([], new Set()), [target], target)).toBe('');
});
