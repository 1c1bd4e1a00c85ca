import { expect, test } from 'vitest';
import { isAppTarget } from './app-target.ts';

const long = (length: number) => `#/${'x'.repeat(length - 2)}`;

test.each<[unknown, boolean]>([
  ['#/', true],
  ['#/site/01981f3a-7c1e-7a44-9d0b-52f0c6a1b2c3/timeline?focus=alert%3Asite_down', true],
  [long(2048), true],
  [long(2049), false],
  ['', false],
  ['/#/inbox', false],
  ['https://a.example/#/inbox', false],
  ['#//a.example/<script>', false],
  ['#/in box', false],
  ['#/inbox\n', false],
  [['#/inbox'], false],
])('%j names a place in the window: %s', (target, inside) => {
  expect(isAppTarget(target)).toBe(inside);
});
