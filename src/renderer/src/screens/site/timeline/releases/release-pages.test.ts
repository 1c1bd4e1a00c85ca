import { expect, test } from 'vitest';
import { parseReleasePages, releaseFreezeOn } from './release-pages.ts';

test.each([
  [' /services/ ,, /pricing/, ', ['/services/', '/pricing/'], true],
  ['/', ['/'], false],
  ['', [], false],
])('"%s" names %o', (text, pages, freezes) => {
  expect(parseReleasePages(text)).toEqual(pages);
  expect(releaseFreezeOn(pages, null)).toBe(freezes);
  expect(releaseFreezeOn(pages, !freezes)).toBe(!freezes);
});
