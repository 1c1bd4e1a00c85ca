/*
 * Checks that the first date loses its year only when both dates share it.
 */
import { expect, test } from 'vitest';
import { periodDates } from './click-days.ts';

test.each([
  ['2026-12-19', 28, '22 Nov – 19 Dec 2026'],
  ['2027-01-03', 7, '28 Dec 2026 – 3 Jan 2027'],
])('the period up to %s of %i days is %s', (end, days, words) => {
  expect(periodDates(end, days)).toBe(words);
});
