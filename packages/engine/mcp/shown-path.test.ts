/*
 * Checks what shownPath shows for a path and a home folder, in POSIX and Windows forms alike,
 * whichever system runs the tests.
 */
import { expect, test } from 'vitest';
import { shownPath } from './shown-path.ts';

// The anna row rules out a bare prefix match: from /home/ann the relative path is ../anna/bakery,
// which lies outside.
test.each([
  ['/home/ann/sites/bakery', '/home/ann', '~/sites/bakery'],
  ['/home/ann', '/home/ann', '~'],
  ['/home/anna/bakery', '/home/ann', 'bakery'],
  ['/home/ann/../bob/bakery', '/home/ann', 'bakery'],
  ['/srv/bakery/', '/home/ann', 'bakery'],
  ['/srv/bakery', '/', 'bakery'],
  ['/srv/bakery', '', 'bakery'],
  ['photos/oven.jpg', '/home/ann', 'photos/oven.jpg'],
  ['C:\\Users\\Ann\\bakery', 'c:\\users\\ann', '~\\bakery'],
  ['D:\\work\\bakery', 'C:\\Users\\Ann', 'bakery'],
  ['C:\\Users\\Ann\\bakery', '/home/ann', 'bakery'],
])('%j from %j', (path, home, shown) => {
  expect(shownPath(path, home)).toBe(shown);
});
