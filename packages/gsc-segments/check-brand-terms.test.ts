import { expect, test } from 'vitest';
import { checkBrandPattern } from './check-brand-pattern.ts';

test.for(['acme', 'acme.*plumb.*perth', String.raw`\b(acme|a\s?c\s?m\s?e)('s)?\b`, '^(?!acme road).*acme'])(
  'accepts %s',
  (pattern) => checkBrandPattern(pattern, 'i'),
);

test.for([
  ['(acme', "can't be read"],
  ['acme|', 'matches every search'],
  ['^(a+)+$', 'takes too long'],
  [String.raw`^(\w+\s?)*acme$`, 'takes too long'],
  ['^((acme)+)+$', 'takes too long'],
])('refuses %s, because it %s', ([pattern, reason]) => {
  expect(() => checkBrandPattern(pattern!, 'i')).toThrow(reason);
});

test('refuses flags that do not exist', () => {
  expect(() => checkBrandPattern('acme', 'iq')).toThrow("can't be read");
});
