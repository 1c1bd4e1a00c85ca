import { expect, test } from 'vitest';
import { periodsEnding } from '#shared/history/periods.ts';
import { isUsual, seasonOf, yearBefore } from './usual-change.ts';

const counts = (previous: number | null, current: number | null) => ({ previous, current });

test.each([
  ['a fall that chance brings', [90, 50], [null, null], '2026-08-09', true],
  ['a fall beyond chance', [90, 30], [null, null], '2026-08-09', false],
  ['a fall beyond chance in a year that had none', [90, 30], [88, 95], '2026-08-09', false],
  ['a fall like that of the year before', [90, 30], [88, 31], '2026-08-09', true],
  ['a fall where the year before had a rise', [90, 30], [30, 90], '2026-08-09', false],
  ['half the clicks of a site that had hardly any the year before', [1000, 500], [2, 1], '2026-08-09', false],
  ['twice the clicks of a site that had none the year before', [100, 200], [0, 0], '2026-08-09', false],
  ['a rise like that of the year before', [150, 270], [130, 250], '2027-01-15', true],
  ['half the clicks at the first Christmas', [420, 210], [null, null], '2026-12-27', true],
  ['a quarter of the clicks at the first Christmas', [420, 105], [null, null], '2026-12-27', true],
  ['nothing at all at the first Christmas', [420, 0], [null, null], '2026-12-27', false],
  ['none of a few clicks at the first Christmas', [14, 0], [null, null], '2026-12-27', true],
  ['half the clicks at the second Christmas', [420, 210], [400, 220], '2026-12-27', true],
  ['hardly any clicks at the second Christmas', [420, 60], [400, 220], '2026-12-27', false],
  ['nothing at all after New Year', [210, 0], [200, 390], '2027-01-08', false],
] as const)(
  '%s is usual: %s after %s, %s',
  (_what, [previous, current], [before, after], last, isExpected) => {
    const season = seasonOf(counts(before, after), periodsEnding(last, 7));
    expect(isUsual({ previous, current }, season)).toBe(isExpected);
  },
);

test.each([
  ['2026-12-19', '2025-12-13', '2025-12-20'],
  // Both by date from here on, as they would overlap otherwise.
  ['2026-12-20', '2025-12-13', '2025-12-20'],
  ['2027-01-03', '2025-12-27', '2026-01-03'],
  // In between was the 29th of February.
  ['2029-01-03', '2027-12-27', '2028-01-03'],
  ['2027-01-04', '2025-12-28', '2026-01-05'],
  ['2027-01-11', '2026-01-05', '2026-01-12'],
])('the weeks up to %s are held against those up to %s and %s', (last, previous, current) => {
  const before = yearBefore(periodsEnding(last, 7));
  expect([before.previous.endDate, before.current.endDate]).toEqual([previous, current]);
});
