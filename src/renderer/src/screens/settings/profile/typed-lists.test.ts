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

test.each([
  ['marks', '[dentist near me]\n"kids dentist"\n“Dentist near me”', ['dentist near me', 'kids dentist']],
  ['figures behind', 'dentures\t320\t4.50\n24 hour dentist\t1,300\tA$3.20', ['dentures', '24 hour dentist']],
  [
    'a planner’s table',
    'Keyword\tCurrency\tAvg. monthly searches\ndentures\tAUD\t\n[dentist]\tAUD\t10K – 100K',
    ['dentures', 'dentist'],
  ],
  ['match types', '[dentures]\tExact match\ndentist\tBroad match', ['dentures', 'dentist']],
  ['a numbered table', '1\tdentures\t320', ['dentures']],
  [
    'a search in two cells',
    'dentist\tperth\nemergency\t24 hour dentist\t',
    ['dentist perth', 'emergency 24 hour dentist'],
  ],
  [
    'its own marks',
    'o\'brien plumbing\n55" tv\n"best" cafe "perth"',
    ["o'brien plumbing", '55" tv', '"best" cafe "perth"'],
  ],
  [
    'its own figures',
    'coffee 2000, size 12 dress\n1300 555 014',
    ['coffee 2000', 'size 12 dress', '1300 555 014'],
  ],
])('a pasted search is tracked as people type it: %s', (_, text, searches) => {
  expect(splitPastedQueries(text)).toEqual(searches);
});
