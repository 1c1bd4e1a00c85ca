/*
 * Checks when a decision about one occurrence of a condition holds for another. Each row gives a
 * name, the occurrence as it is now, the one decided about and the expected answer.
 */
import { expect, test } from 'vitest';
import { isCovered, ongoing } from './occurrence.ts';

// A bare count has an empty moment, which sorts before any date, hence the opposite answers in the
// last two rows. Text that doesn't begin with a count is covered only by an equal one.
test.each([
  ['the same condition', null, null, true],
  ['the same outage', '2026-12-01T00:00:00Z', '2026-12-01T00:00:00Z', true],
  ['another outage', '2026-12-05T00:00:00Z', '2026-12-01T00:00:00Z', false],
  ['another status', 'needs_input', 'submitted', false],
  ['fewer pages', ongoing(9), ongoing(10), true],
  ['more pages', ongoing(10), ongoing(9), false],
  ['more on the same day', ongoing(3, '2026-12-01'), ongoing(2, '2026-12-01'), false],
  ['fewer on a later day', ongoing(1, '2026-12-02'), ongoing(2, '2026-12-01'), false],
  ['an earlier day that was left', ongoing(5, '2026-11-30'), ongoing(2, '2026-12-01'), true],
  ['a first success, long forgotten', ongoing(1), ongoing(1, '2026-10-01'), true],
  ['failing again after a first success', ongoing(1, '2026-12-01'), ongoing(1), false],
])('a decision covers %s: %s after %s is %s', (_what, occurrence, decided, covered) => {
  expect(isCovered(occurrence, decided)).toBe(covered);
});
