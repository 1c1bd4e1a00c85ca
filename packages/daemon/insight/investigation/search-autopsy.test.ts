/*
 * Random losses check that the two factors add up to the whole and come sorted, and fixed ones
 * check which state and which order of factors a comparison gets.
 */
import { expect, test } from 'vitest';
import { lossFactors, searchAutopsy } from './search-autopsy.ts';

test('what impressions and the click-through rate cost adds up to the loss, the larger loss first', () => {
  for (let round = 0; round < 1000; round += 1) {
    const upTo = (most: number) => Math.floor(Math.random() * (most + 1));
    const clicks = 1 + upTo(5000);
    // At least one click, and no fewer impressions than clicks, so the earlier rate can be
    // divided.
    const previous = { clicks, impressions: clicks + upTo(100_000) };
    const now = upTo(clicks - 1);
    const current = { clicks: now, impressions: now + upTo(100_000) };
    const estimates = lossFactors(previous, current).map((factor) => factor.estimatedClickChange);
    expect(estimates.reduce((sum, each) => sum + each)).toBeCloseTo(now - clicks, 8);
    expect(estimates).toEqual(estimates.toSorted((a, b) => a - b));
  }
});

const before = { clicks: 40, impressions: 1000, position: 8 };

test.each([
  [{ clicks: 20, impressions: 500, position: 9.5 }, false, 'decline', ['impressions', 'ctrPercent']],
  [{ clicks: 20, impressions: 1250, position: null }, false, 'decline', ['ctrPercent', 'impressions']],
  [{ clicks: 0, impressions: 0, position: null }, false, 'decline', ['impressions']],
  [{ clicks: 40, impressions: 10, position: 8 }, false, 'no_decline', []],
  [{ clicks: 20, impressions: 500, position: 8 }, true, 'stale', []],
  [null, true, 'incomplete', []],
])('%j after 40 clicks, with old data: %s, is "%s"', (after, isStale, state, metrics) => {
  const found = searchAutopsy(after && { previous: before, current: after }, isStale);
  expect(found.state).toBe(state);
  expect(found.factors.map(({ metric }) => metric)).toEqual(metrics);
});
