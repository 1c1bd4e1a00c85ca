import { sum } from '#shared/sum.ts';

const STEPS = 2_000;

/**
 * Welch's t-test, two-sided: how likely chance alone sets two means this far apart. Null where the values are too few
 * to tell, or all the same.
 */
export function welchTest(before: readonly number[], after: readonly number[]): number | null {
  if (before.length < 2 || after.length < 2) return null;
  const [a, b] = [spread(before), spread(after)];
  const error = a.error + b.error;
  // Values that never vary don't come to stand elsewhere by chance.
  if (error === 0) return a.mean === b.mean ? null : 0;
  const freedom = error ** 2 / (a.error ** 2 / (before.length - 1) + b.error ** 2 / (after.length - 1));
  return tails((a.mean - b.mean) / Math.sqrt(error), freedom);
}

function spread(values: readonly number[]) {
  const mean = sum(values) / values.length;
  const squares = values.reduce((sum, value) => sum + (value - mean) ** 2, 0);
  /** The variance of the mean itself. */
  return { mean, error: squares / (values.length - 1) / values.length };
}

/** Both tails of Student's distribution. As an angle, t runs over a quarter turn, and the density is a power of its cosine. */
export function tails(t: number, freedom: number): number {
  const density = (angle: number) => Math.cos(angle) ** (freedom - 1);
  const from = Math.atan(Math.abs(t) / Math.sqrt(freedom));
  return integral(density, from, Math.PI / 2) / integral(density, 0, Math.PI / 2);
}

/** The area under the curve, by Simpson's rule. */
function integral(f: (x: number) => number, from: number, to: number): number {
  const step = (to - from) / STEPS;
  let sum = f(from) + f(to);
  for (let index = 1; index < STEPS; index++) sum += f(from + index * step) * (index % 2 === 0 ? 2 : 4);
  return (sum * step) / 3;
}
