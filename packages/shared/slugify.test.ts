import { expect, test } from 'vitest';
import { slugify } from './slugify.ts';

test.each([
  ['https://WWW.Northside-Plumbing.com.au/', 'northside-plumbing-com-au'],
  ["Bob's  Roofs & Gutters", 'bob-s-roofs-gutters'],
  ['…!', 'site'],
  [`${'a'.repeat(63)}.com.au`, `${'a'.repeat(63)}-`],
])('%s', (text, slug) => {
  expect(slugify(text)).toBe(slug);
});
