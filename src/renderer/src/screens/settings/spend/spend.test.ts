import { expect, test } from 'vitest';
import { changedCaps } from './spend-caps.ts';
import { estimateReason } from './spend-estimates-text.ts';

const caps = { runCapMicros: 500_000, dailyCapMicros: 1_234_567, monthlySiteCapMicros: 2_000_000 };

test.each([
  ['0.75', 750_000],
  [' US$ 1.5 ', 1_500_000],
  ['.25', 250_000],
  ['0', 1_000],
  ['-2', 1_000],
  ['0.0001', 1_000],
])('a cap typed as "%s" is saved as %d micros, and no other cap with it', (text, micros) => {
  expect(changedCaps(caps, { runCapMicros: text, dailyCapMicros: '1.23' })).toEqual({ runCapMicros: micros });
});

test.each(['', ' ', '1,000', '1.5 a day', '1e3', '--1', 'A$1', '99999999999'])(
  'a cap typed as "%s" is refused by its name',
  (text) => {
    expect(() => changedCaps(caps, { dailyCapMicros: text })).toThrow(
      /^Daily limit for all sites .*Nothing was saved/,
    );
  },
);

test.each([
  ['Estimate: no answer came back.', 'No answer came back.'],
  ['ESTIMATE: ', 'The background service did not record why.'],
  [null, 'The background service did not record why.'],
])('the note %j reads "%s"', (note, reason) => {
  expect(estimateReason(note)).toBe(reason);
});
