import { expect, test } from 'vitest';
import type { Known } from '#shared/timeline/known-values.ts';
import { namePlaces } from './name-place.ts';
import { plotScale } from './plot-scale.ts';

const flat = (value: number) => Array<number>(28).fill(value);

test('two lines have a name each, and one where they are the same', () => {
  const { y } = plotScale('clicks', [0, 10]);
  const apart = namePlaces(flat(8), flat(3), y, []);
  expect(apart.selected!.top).toBeLessThan(apart.comparison!.top);
  expect(namePlaces([...flat(0).slice(1), 10], flat(0), y, [])).toMatchObject({
    selected: {},
    comparison: null,
  });
  const dayOfName = (now: readonly Known[], marked: number[] = []) =>
    namePlaces(now, flat(3), y, marked).selected?.day;
  expect(dayOfName(flat(8), [5])).toBe(7);
  expect(dayOfName([null, null, ...flat(8)])).toBe(2);
  expect(dayOfName(flat(10))).toBeUndefined();
  expect(dayOfName([...flat(5), ...flat(8)])).toBe(28);
});
