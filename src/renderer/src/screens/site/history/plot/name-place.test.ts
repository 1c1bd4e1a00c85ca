/*
 * Checks where the names of the two lines are put, on a scale from 0 to 10 clicks.
 */
import { expect, test } from 'vitest';
import type { Known } from '#shared/timeline/known-values.ts';
import { namePlaces } from './name-place.ts';
import { plotScale } from './plot-scale.ts';

const flat = (value: number) => Array<number>(28).fill(value);
/**
 * Heights grow downwards: 10 clicks lie at 8, 0 clicks at 146.
 */
const { y } = plotScale('clicks', [0, 10]);

// The single 10 is on the last day, which no name may cover, so both lines look the same wherever
// a name could stand.
test('two lines have a name each, and one where they are the same', () => {
  const apart = namePlaces(flat(8), flat(3), y, []);
  expect(apart.selected!.top).toBeLessThan(apart.comparison!.top);
  expect(namePlaces([...flat(0).slice(1), 10], flat(0), y, [])).toMatchObject({
    selected: {},
    comparison: null,
  });
});

// With 28 days a name spans 4, so a mark on day 5 rules out starts 1 to 6 and leaves 7.
test.each<[what: string, line: Known[], marked: number[], day: number]>([
  ['after a marked day', flat(8), [5], 7],
  ['after unknown days', [null, null, ...flat(8)], [], 2],
  ['where it reaches the days that are farthest apart', [...flat(5), ...flat(8)], [], 21],
  ['where there is room above', [...flat(10), ...flat(8)], [], 28],
  ['where there is room below', [...flat(0), ...flat(4)], [], 28],
])('a name stands %s', (_where, line, marked, day) => {
  const other = line.map(() => 3);
  expect(namePlaces(line, other, y, marked).selected!.day).toBe(day);
});
