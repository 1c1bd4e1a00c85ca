import { expect, test } from 'vitest';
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
});
