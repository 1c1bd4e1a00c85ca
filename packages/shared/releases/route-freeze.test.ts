import { expect, test } from 'vitest';
import { releaseNamesPages } from './route-freeze.ts';

test.each([
  [[], false],
  [['/'], false],
  [['  ', ' / '], false],
  [['/', '/hot-water'], true],
])('a release of %j names pages: %s', (pages, named) => {
  expect(releaseNamesPages(pages)).toBe(named);
});
