/*
 * Checks that each alphabet found in the content adds three font files, one for each weight.
 */
import { expect, test } from 'vitest';
import { paperFonts } from './paper-fonts.ts';

test.each([
  ['Café “Blue”', 3],
  ['Nguyễn & Đặng', 6],
  ['Łódź', 6],
  ['Phở Ω Жук', 12],
])('a paper about %s brings %i files of its font', (siteName, files) => {
  expect(paperFonts({ siteName }, null).split('@font-face')).toHaveLength(files + 1);
});
