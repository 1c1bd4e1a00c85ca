import { expect, test } from 'vitest';
import { countAxis } from './count-axis.ts';
import { dateTicks } from './date-ticks.ts';
import { weekdayIndex } from './day-numbers.ts';
import { knownRuns } from './known-values.ts';

test.each([
  [0, [0, 1]],
  [Number.NaN, [0, 1]],
  [3, [0, 1, 2, 3]],
  [5, [0, 2, 4, 6]],
  [9, [0, 5, 10]],
  [37, [0, 10, 20, 30, 40]],
  [101, [0, 50, 100, 150]],
  [1234, [0, 500, 1000, 1500]],
])('an axis for %d has the ticks %j', (largest, ticks) => {
  expect(countAxis(largest)).toMatchObject({ ticks, max: ticks.at(-1) });
});

test.each([
  ['2026-11-09', '2026-12-06', 8, '9 Nov, 16 Nov, 23 Nov, 30 Nov'],
  ['2026-11-09', '2026-12-06', 2, '9 Nov, 23 Nov'],
  ['2026-11-10', '2026-12-06', 2, '23 Nov'],
  ['2026-12-15', '2027-01-12', 8, '21 Dec, 28 Dec, 4 Jan 2027, 11 Jan'],
  ['2025-08-09', '2026-12-06', 8, 'Sep 2025, Nov, Jan 2026, Mar, May, Jul, Sep, Nov'],
  ['2026-12-01', '2026-12-05', 8, 'Dec 2026'],
  ['2026-12-02', '2026-12-04', 8, '2 Dec'],
  ['2016-12-05', '2026-12-06', 8, '5 Dec'],
  ['2026-12-04', '2026-12-02', 8, ''],
])('%s to %s with room for %d labels reads "%s"', (first, last, most, labels) => {
  const ticks = dateTicks(first, last, most);
  expect(ticks.map(({ label }) => label).join(', ')).toBe(labels);
});

test('a line never bridges an unknown day, and zero is a known one', () => {
  const runs = knownRuns([5, null, 0, 3, Number.NaN, 7]);
  expect(runs.map((run) => run.map(({ index, value }) => [index, value]))).toEqual([
    [[0, 5]],
    [
      [2, 0],
      [3, 3],
    ],
    [[5, 7]],
  ]);
  expect(['2026-11-16', '1969-12-28'].map(weekdayIndex)).toEqual([0, 6]);
});
