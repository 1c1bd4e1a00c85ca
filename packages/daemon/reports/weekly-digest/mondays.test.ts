/*
 * Checks the reckoning of Mondays with fixed moments: when one begins, which is the latest, and
 * whether its report is still owed.
 */
import { expect, test, vi } from 'vitest';
import { latestMonday, momentOf, owedMonday } from './mondays.ts';

test('a Monday begins at eight on the clock of this computer, also in the weeks in which clocks change', () => {
  vi.stubEnv('TZ', 'Australia/Sydney');
  // Clocks went forward on 4 October 2026, and go back on 4 April 2027.
  const moments = ['2026-09-28', '2026-10-05', '2027-03-29', '2027-04-05'].map((monday) => momentOf(monday));
  // Eight in Sydney is 22:00 UTC of the day before in standard time, and 21:00 in summer time.
  expect(moments.map((moment) => moment.toISOString())).toEqual([
    '2026-09-27T22:00:00.000Z',
    '2026-10-04T21:00:00.000Z',
    '2027-03-28T21:00:00.000Z',
    '2027-04-04T22:00:00.000Z',
  ]);
  expect(latestMonday(new Date('2026-10-04T20:59:59Z'))).toBe('2026-09-28');
  // The very moment of eight counts as begun.
  expect(latestMonday(new Date('2026-10-04T21:00:00Z'))).toBe('2026-10-05');
});

test.each([
  ['never turned on', null, null, null],
  ['turned on this week', '2026-12-14', null, null],
  ['not made yet', '2026-12-07', null, '2026-12-07'],
  ['made last week', '2026-11-02', '2026-11-30', '2026-12-07'],
  ['made', '2026-11-02', '2026-12-07', null],
  ['made where it was Monday already', '2026-11-02', '2026-12-14', null],
  ['made by a clock that was years ahead', '2026-11-02', '2030-01-07', '2026-12-07'],
])('a report that was %s', (_what, firstMonday, made, owed) => {
  const sha = '0'.repeat(64);
  const last = made && { monday: made, generated: `${made}T00:00:00Z`, end: made, scope: sha, hash: sha };
  const state = { firstMonday, last: last || null, retry: null };
  // At noon UTC on this Wednesday the latest Monday is 7 December in every time zone. A report of
  // the 14th is within a week of it and counts as made; one of 2030 does not.
  expect(owedMonday(state, new Date('2026-12-09T12:00:00Z'))).toBe(owed);
});
