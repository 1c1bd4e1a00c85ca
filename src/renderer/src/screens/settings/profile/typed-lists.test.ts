import { expect, test } from 'vitest';
import { parseTermList } from './typed-lists.ts';

test('terms are told apart by lines and commas, and kept as they were first typed', () => {
  expect(parseTermList('Perth, perth\r\nFremantle,, North  Perth ')).toEqual([
    'Perth',
    'Fremantle',
    'North  Perth',
  ]);
  expect(parseTermList(' ,\n ,')).toEqual([]);
});
