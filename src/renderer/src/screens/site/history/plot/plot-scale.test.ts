/*
 * Pins down the grid values and the two ends of the drawing.
 */
import { expect, test } from 'vitest';
import { type PlotScale, plotScale } from './plot-scale.ts';

/**
 * The values run from the top line to the foot, so positions ascend while the other metrics
 * descend.
 */
const ends = ({ ticks }: PlotScale) => ticks.map(({ value }) => value);

test.each([
  ['clicks', [37, null, 12], [40, 20, 0]],
  ['clicks', [100], [100, 50, 0]],
  ['clicks', [101], [200, 100, 0]],
  ['clicks', [0, 0], [1, 0.5, 0]],
  // A hair above 7 hundredths once it is divided
  ['ctrPercent', [0.07], [0.07, 0.035, 0]],
  ['ctrPercent', [0.37], [0.4, 0.2, 0]],
  ['position', [8.2, 4], [1, 5, 9]],
  ['position', [1, 1], [1, 1.5, 2]],
] as const)('the scale of %s for %j has %j', (key, values, ticks) => {
  expect(ends(plotScale(key, values))).toEqual(ticks);
});

// For positions the top is fixed at 1, whatever the values are.
test('zeros lie on the baseline, the first position on top', () => {
  expect(plotScale('clicks', [0]).y(0)).toBe(146);
  expect(plotScale('position', [4]).y(1)).toBe(8);
});
