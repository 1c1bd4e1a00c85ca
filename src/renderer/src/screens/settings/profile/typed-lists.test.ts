import { expect, test } from 'vitest';
import { parseTermList, splitPastedQueries } from './typed-lists.ts';

test('terms are told apart by lines and commas, and kept as they were first typed', () => {
  expect(parseTermList('Perth, perth\r\nFremantle,, North  Perth ')).toEqual([
    'Perth',
    'Fremantle',
    'North  Perth',
  ]);
  expect(parseTermList(' ,\n ,')).toEqual([]);
});

test('pasted searches are told apart by semicolons too, and have single blanks', () => {
  expect(splitPastedQueries('plumber perth\r\nPlumber  Perth;emergency plumber,hot\twater')).toEqual([
    'plumber perth',
    'emergency plumber',
    'hot water',
  ]);
});
