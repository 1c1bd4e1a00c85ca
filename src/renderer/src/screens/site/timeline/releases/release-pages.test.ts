/*
 * Checks how typed pages are split and when a release freezes them: naming pages freezes by
 * default, the home page or nothing does not.
 */
import { expect, test } from 'vitest';
import { pagesMeant, parseReleasePages, releaseFreezeOn } from './release-pages.ts';

test.each([
  [' /services/ ,, /pricing/, ', ['/services/', '/pricing/'], true],
  ['/', ['/'], false],
  ['', [], false],
])('"%s" names %o', (text, pages, freezes) => {
  expect(parseReleasePages(text)).toEqual(pages);
  expect(releaseFreezeOn(pages, null)).toBe(freezes);
  // The owner's choice has to win over either default.
  expect(releaseFreezeOn(pages, !freezes)).toBe(!freezes);
});

test('the home page stands for the whole site, however it is written', () => {
  const pages = pagesMeant({ url: 'https://acme.example' }, ['www.acme.example/', 'Home page']);
  expect(releaseFreezeOn(pages, null)).toBe(false);
});
