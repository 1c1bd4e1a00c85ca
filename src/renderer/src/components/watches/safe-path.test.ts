import { expect, test } from 'vitest';
import { safePath } from './safe-path.ts';

const SITE = 'https://acme.example/';

test.each([
  ['/services/', '/services/'],
  ['/', '/'],
  ['/a b', null],
  ['/a?b', null],
  ['/a#b', null],
  ['/a\\b', null],
  ['//acme.example/a', null],
  ['/a/../b', null],
  ['/café', null],
  ['https://acme.example/a', '/a'],
  ['https://ACME.example/a', null],
  ['https://acme.example:443/a', null],
  ['https://acme.example:8443/a', null],
  ['https://me@acme.example/a', null],
  ['https://other.example/a', null],
  ['acme', null],
])('%s can be watched as %s', (value, path) => {
  expect(safePath(value, SITE)).toBe(path);
});

test('an address needs the site it is on', () => {
  expect(safePath('https://acme.example/a')).toBeNull();
  expect(safePath('https://acme.example/a', 'acme')).toBeNull();
});
