/*
 * Holds the release statistics against reference values: the two exact tests and Welch's test
 * against p-values computed elsewhere, and the tempering of days against caps worked out by hand.
 * The p-values are compared as a ratio to the expected one, because the smallest would pass an
 * absolute comparison even if the answer were zero.
 */
import { expect, test } from 'vitest';
import { fisherExactTest, poissonRateTest } from './exact-tests.ts';
import { temperedDays } from './tempered-days.ts';
import { welchTest } from './welch-test.ts';

/** What SciPy 1.17 answers: `binomtest` of the later count, `fisher_exact`, and `ttest_ind` with unequal variances. */

test.each([
  [140, 14, 182, 14, 0.0221754324],
  [8, 14, 3, 12, 0.2417274118],
  [0, 7, 6, 7, 0.03125],
  [0, 14, 0, 14, 1],
  [5, 13, 5, 14, 1],
  [120_345, 28, 121_502, 28, 0.0187406008],
  [1, 28, 30, 28, 2.9802322388e-8],
  [900, 14, 1400, 14, 1.528254663e-25],
])('%i in %i days and %i in %i are of one rate with p %d', (before, days, after, later, p) => {
  // For 0 and 6 in 7 days each, the sum is 6 and the odds are even, so only the two outermost
  // counts are as unlikely: 2 / 64 = 0.03125.
  const answer = poissonRateTest({ count: before, of: days }, { count: after, of: later });
  expect(answer / p).toBeCloseTo(1, 8);
});

test.each([
  [30, 1000, 52, 1040, 0.0239175457],
  [3, 40, 0, 38, 0.2407592408],
  [0, 50, 0, 60, 1],
  [1, 9, 8, 9, 0.0033730975],
  [50, 50, 40, 60, 1.3799202587e-6],
  [4312, 98_765, 4100, 87_654, 0.0012357611],
])('%i of %i and %i of %i are the same share with p %d', (before, all, after, allAfter, p) => {
  // The expected values end at ten decimals, which near 0.0012 can shift the ratio by 4e-8, so one
  // digit less is asked than above.
  const answer = fisherExactTest({ count: before, of: all }, { count: after, of: allAfter });
  expect(answer / p).toBeCloseTo(1, 7);
});

test.each([
  [[8.1, 8.4, 8.9, 7.9, 8.2, 8.6, 8.3], [6.9, 7.1, 7.4, 6.5, 7.0, 7.2, 6.8], 3.470634113e-6],
  [[12, 14.5, 11.2, 13.3, 12.8, 12.1, 13.9, 14.2], [12.4, 13.1, 15.2, 11.8, 12.9, 13.3, 14.8], 0.5772382939],
  [[3.1, 3.1, 3.2, 3.1, 3.0, 3.1, 3.1], [3.2, 9.5, 1.1, 4.4, 2.2, 7.7, 5.0, 6.1], 0.1130756533],
])('the means of %j and %j are the same with p %d', (before, after, p) => {
  expect(welchTest(before, after)! / p).toBeCloseTo(1, 8);
});

test('values that are all one and the same, or a single one, say nothing of chance', () => {
  expect(welchTest([3, 3, 3], [4, 4, 4])).toBe(0);
  expect(welchTest([3, 3, 3], [3, 3, 3, 3])).toBeNull();
  expect(welchTest([3], [4, 5, 6])).toBeNull();
});

test.each([
  ['a storm', [20, 20, 20, 20, 100, 20, 20], 30],
  ['a gain at one click a day', [1, 0, 1, 1, 3, 1, 1], 3],
  ['a day without any clicks', [20, 20, 20, 20, 0, 20, 20], 10],
])('%s counts in part only where it is far from the usual day', (_what, counts, counted) => {
  // Each list has seven days, so one is set aside at either end. A usual day of 20 gives bounds of
  // 10 and 30; a usual day of 1 allows 1 + 2 = 3.
  const days = temperedDays(counts.map((clicks) => ({ clicks })));
  expect(days[4]!.clicks).toBe(counted);
});
