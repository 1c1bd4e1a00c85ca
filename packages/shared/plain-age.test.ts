import { expect, test } from 'vitest';
import { DAY_MS, MINUTE_MS } from './durations.ts';
import { plainAge } from './plain-age.ts';

const now = new Date('2026-12-08T00:00:00Z');

test.each([
  [59_000, 'just now'],
  [-59_000, 'just now'],
  [61_000, '1 minute ago'],
  [90 * MINUTE_MS, '1 hour ago'],
  [-90 * MINUTE_MS, 'in 1 hour'],
  [59 * DAY_MS, '59 days ago'],
  [60 * DAY_MS, '2 months ago'],
  [89 * DAY_MS, '2 months ago'],
  [90 * DAY_MS, '3 months ago'],
])('%i ms back is %s', (age, words) => {
  expect(plainAge(new Date(now.getTime() - age).toISOString(), now)).toBe(words);
});

test('a calendar day begins at midnight UTC, and other texts have no age', () => {
  expect(plainAge('2026-12-10', now)).toBe('in 2 days');
  expect([null, '', 'yesterday', 'page 7'].map((text) => plainAge(text, now))).toEqual([
    null,
    null,
    null,
    null,
  ]);
});
