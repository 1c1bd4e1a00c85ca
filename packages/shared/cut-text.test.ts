/*
 * Shows that an emoji, two units long, is kept whole or dropped, never halved.
 */
import { expect, test } from 'vitest';
import { cutText } from './cut-text.ts';

test.each([
  ['Open now', 8, 'Open now'],
  ['Open now!', 8, 'Open no…'],
  ['Open 🚰 now', 7, 'Open …'],
  ['Open 🚰 now', 8, 'Open 🚰…'],
])('%s in %i characters is %s', (text, most, cut) => {
  expect(cutText(text, most)).toBe(cut);
});
