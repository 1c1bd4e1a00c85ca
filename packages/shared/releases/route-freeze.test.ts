/*
 * Runs tables of page lists through releaseNamesPages and releaseCoversPage, with stray spaces, a
 * trailing slash and a full address among them.
 */
import { expect, test } from 'vitest';
import { releaseCoversPage, releaseNamesPages } from './route-freeze.ts';

test.each([
  [[], false],
  [['/'], false],
  [['  ', ' / '], false],
  [['/', '/hot-water'], true],
])('a release of %j names pages: %s', (pages, named) => {
  expect(releaseNamesPages(pages)).toBe(named);
});

// '/serv' doesn't cover '/services', since a prefix has to end where a path segment ends.
test.each([
  [[], '/anything', true],
  [['/'], '/anything', true],
  [['/hot-water/'], '/hot-water', true],
  [['https://acme.example/services'], '/services/drains', true],
  [['/serv'], '/services', false],
  [['/', '/menu'], '/', true],
  [['/', '/menu'], '/about', false],
])('a release of %j covers %s: %s', (pages, path, covered) => {
  expect(releaseCoversPage(pages, path)).toBe(covered);
});
