/*
 * Checks the texts and drawings of the prospect results at their limits by rendering to static
 * markup and reading the string, and checks the date to decide as a plain function.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { MiniGridMatrix } from './mini-grid-matrix.tsx';
import { prospectDecideBy } from './prospect-decide-by.ts';
import { LcpValue } from './result-values.tsx';

// 2500 and 2501 both read 2.50 s, yet differ in word: the band is chosen before rounding.
test.each([
  [1005, '1.01 s (good)'],
  [2500, '2.50 s (good)'],
  [2501, '2.50 s (needs work)'],
  [4000, '4.00 s (needs work)'],
  [4001, '4.00 s (poor)'],
])('%d ms to the main content reads %s', (ms, words) => {
  expect(renderToStaticMarkup(<LcpValue ms={ms} />)).toContain(words);
});

// Without pins the divisor is 1, so nothing is filled; 60 of 49 gives 60, and all 49 dots are
// filled.
test.each([
  { top3: 0, total: 0, dots: 25, filled: 0 },
  { top3: 1, total: 25, dots: 25, filled: 1 },
  { top3: 12, total: 25, dots: 25, filled: 12 },
  { top3: 49, total: 49, dots: 49, filled: 49 },
  { top3: 60, total: 49, dots: 49, filled: 49 },
])('$top3 of $total pins fill $filled of $dots dots, from the middle', ({ top3, total, dots, filled }) => {
  const drawn = renderToStaticMarkup(<MiniGridMatrix top3={top3} total={total} />).match(/<rect[^>]*>/g)!;
  const isFilled = drawn.map((dot) => dot.includes('data-filled'));
  expect(isFilled).toEqual(Array.from({ length: dots }, (_, at) => at < filled));
  // Drawing order runs from the middle outwards: with 25 dots the first is at 2.5 × 4.8 − 1.6 =
  // 10.4 and the last, a corner, at 20.
  const [first, last] = [drawn[0]!, drawn.at(-1)!].map((dot) => Number(/ x="([^"]+)"/.exec(dot)![1]));
  expect(first).toBeCloseTo(12 - (dots === 49 ? 1.2 : 1.6));
  expect(last).toBeGreaterThan(18);
});

test.each([
  ['2026-12-23T00:00:00Z', { day: '2026-12-23', passed: true }],
  ['2026-12-24', { day: '2026-12-24', passed: false }],
  [null, null],
])('to be decided by %s', (expires, answer) => {
  expect(prospectDecideBy({ prospect_expires_at: expires }, '2026-12-23')).toEqual(answer);
});
