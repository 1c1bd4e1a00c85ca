/*
 * Holds checkBrandTerms to what it accepts and refuses. It returns nothing, so terms are accepted
 * when it doesn't throw.
 */
import { expect, test } from 'vitest';
import { checkBrandTerms } from './check-brand-terms.ts';

test.for([
  'acme',
  'Sew What?, Sewwhat',
  'acme.*plumb.*perth',
  String.raw`\b(acme|a\s?c\s?m\s?e)('s)?\b`,
  '^(?!acme road).*acme',
])('accepts %s', (pattern) => checkBrandTerms(pattern, 'i'));

test.for([
  ['(acme', "can't be read"],
  ['- , -', 'name nothing'],
  ['acme|', 'matches every search'],
  ['^(a+)+$', 'takes too long'],
  [String.raw`^(\w+\s?)*acme$`, 'takes too long'],
  ['^((acme)+)+$', 'takes too long'],
])('refuses %s, because it %s', ([pattern, reason]) => {
  expect(() => checkBrandTerms(pattern!, 'i')).toThrow(reason);
});

test('refuses flags that do not exist', () => {
  // The "^" makes this a regular expression. For a plain list of names, the flags are never looked
  // at.
  expect(() => checkBrandTerms('^acme', 'iq')).toThrow("can't be read");
});
