/*
 * Pins the calendar helpers down at their edges: leap days, wrong shapes, reversed ranges and
 * years written with a sign.
 */
import { expect, test } from 'vitest';
import { datesBetween, daysSinceLastYears, isIsoDate } from './calendar-day.ts';

test.each([
  ['2026-12-08', true],
  ['2028-02-29', true],
  ['0001-01-01', true],
  ['2026-02-30', false],
  ['2026-13-01', false],
  ['2026-1-01', false],
  ['2026-12-08T00:00:00Z', false],
  [20261208, false],
  [undefined, false],
])('%j names a day that there is: %s', (value, isDay) => {
  expect(isIsoDate(value)).toBe(isDay);
});

test.each([
  ['2026-12-30', '2027-01-01', ['2026-12-30', '2026-12-31', '2027-01-01']],
  ['2026-12-08', '2026-12-08', ['2026-12-08']],
  ['2026-12-08', '2026-12-07', []],
  ['9999-12-31', '9999-12-31', ['9999-12-31']],
])('from %s to %s there are %j', (first, last, days) => {
  expect(datesBetween(first, last)).toEqual(days);
});

test('days before the year 0 come to an end too', () => {
  expect(datesBetween('-000001-12-01', '-000001-12-31')).toHaveLength(31);
});

// A year before 29 February 2028 rolls over to 1 March 2027, which is 365 days back. From 1 March
// 2028 on, the leap day lies in between, hence 366.
test.each([
  ['2027-12-25', 365],
  ['2028-02-28', 365],
  ['2028-02-29', 365],
  ['2028-03-01', 366],
  ['2029-01-03', 366],
])('last year, the date of %s was %i days earlier', (day, days) => {
  expect(daysSinceLastYears(day)).toBe(days);
});
