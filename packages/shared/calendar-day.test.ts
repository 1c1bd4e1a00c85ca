import { expect, test } from 'vitest';
import { isIsoDate } from './calendar-day.ts';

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
