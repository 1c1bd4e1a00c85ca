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

test('the same weeks a year before have the same weekdays', () => {
  expect(yearBefore(periodsEnding('2026-12-27', 7)).current).toEqual({
    startDate: '2025-12-22',
    endDate: '2025-12-28',
  });
});
