/** Two-sided exact tests: how likely chance alone gives a result at least as unlikely as the one seen. */

/** Terms as good as equal count as equally unlikely, whatever their last digit was rounded to. */
const AS_GOOD_AS = 1 + 1e-7;

export interface Counted {
  count: number;
  /** Over how many days, or out of how many. */
  of: number;
}

/** Whether two counts come from the same rate a day: given their sum, one of them is binomial. */
export function poissonRateTest(before: Counted, after: Counted): number {
  const total = before.count + after.count;
  const odds = after.of / before.of;
  return twoSided({
    seen: after.count,
    first: 0,
    last: total,
    peak: Math.min(total, Math.floor(((total + 1) * after.of) / (before.of + after.of))),
    growth: (count) => ((total - count) / (count + 1)) * odds,
  });
}

/** Fisher's: whether two shares are the same. Given all the sums, one of the counts is hypergeometric. */
export function fisherExactTest(before: Counted, after: Counted): number {
  const total = before.count + after.count;
  const all = before.of + after.of;
  return twoSided({
    seen: after.count,
    first: Math.max(0, total - before.of),
    last: Math.min(total, after.of),
    peak: Math.floor(((total + 1) * (after.of + 1)) / (all + 2)),
    growth: (count) =>
      ((total - count) * (after.of - count)) / ((count + 1) * (before.of - total + count + 1)),
  });
}

interface Distribution {
  seen: number;
  first: number;
  last: number;
  /** The likeliest count. */
  peak: number;
  /** How much likelier the next count is than this one. */
  growth: (count: number) => number;
}

/** Adds up from the peak outwards, so that no term needs a factorial, and stops where the rest is next to nothing. */
function twoSided({ seen, first, last, peak, growth }: Distribution): number {
  let limit = AS_GOOD_AS;
  for (let count = peak; count < seen; count++) limit *= growth(count);
  for (let count = peak; count > seen; count--) limit /= growth(count - 1);
  // So far below what counts, even all the terms beyond change no digit of the answer. The smallest numbers there are would
  // be rounded to themselves for millions of terms.
  const nothing = Math.max(1e-300, Math.min(1, limit) * 1e-17);
  let [all, unlikely] = [0, 0];
  const add = (likelihood: number) => {
    all += likelihood;
    if (likelihood <= limit) unlikely += likelihood;
  };
  add(1);
  for (let count = peak, likelihood = 1; count < last && likelihood > nothing; count++) {
    likelihood *= growth(count);
    add(likelihood);
  }
  for (let count = peak, likelihood = 1; count > first && likelihood > nothing; count--) {
    likelihood /= growth(count - 1);
    add(likelihood);
  }
  return Math.min(1, unlikely / all);
}
