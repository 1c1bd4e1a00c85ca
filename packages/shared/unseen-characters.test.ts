import { expect, test } from 'vitest';
import { html } from './reports/markup.ts';
import { asItReads, inOneLine } from './unseen-characters.ts';

test.each([
  ['Paid \u202E001$\u202C\u0000 today', 'Paid 001$ today', 'Paid 001$ today'],
  ['One\r\nTwo\rThree\u2028Four\tFive', 'One\nTwo\nThree\nFour\tFive', 'One Two Three Four Five'],
  ['\u2066שלום\u2069 \u200F(Perth)', 'שלום \u200F(Perth)', 'שלום \u200F(Perth)'],
])('%j reads as %j', (text, whole, line) => {
  expect(asItReads(text)).toBe(whole);
  expect(inOneLine(text)).toBe(line);
  // Older texts are stored as they were written.
  expect(html`<p>${text}</p>`.__html).toBe(`<p>${whole}</p>`);
});
