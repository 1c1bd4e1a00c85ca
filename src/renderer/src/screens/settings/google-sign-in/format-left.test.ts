/*
 * Pins down how formatLeft rounds, clamps and pads.
 */
import { expect, test } from 'vitest';
import { formatLeft } from './format-left.ts';

const END = '2026-12-07T22:10:00Z';

// Seconds are rounded before they are split: 59,600 ms becomes 60 seconds, hence 1:00 and not
// 0:60.
test.each([
  [245_400, '4:05'],
  [59_600, '1:00'],
  [750_000, '12:30'],
  [-5_000, '0:00'],
])('%d ms before its end, an attempt has %s left', (milliseconds, text) => {
  expect(formatLeft(END, Date.parse(END) - milliseconds)).toBe(text);
});

test('an unknown end is no time at all', () => {
  expect([formatLeft(null, 0), formatLeft('soon', 0)]).toEqual([null, null]);
});
