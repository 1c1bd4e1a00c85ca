import { expect, test } from 'vitest';
import { dayParts, plainDate, plainDateTime, validZone } from './plain-date.ts';

const sydney = { timeZone: 'Australia/Sydney' };

test.each([
  ['2026-12-08', {}, '8 Dec 2026', '8 Dec 2026'],
  ['2026-12-08', { year: false }, '8 Dec', '8 Dec'],
  ['2026-09-01', { timeZone: 'America/Los_Angeles' }, '1 Sep 2026', '1 Sep 2026'],
  ['2026-02-31', {}, '31 Feb 2026', '31 Feb 2026'],
  ['2026-13-01', {}, null, null],
  ['2026-12-00', {}, null, null],
  ['2026-12-07T14:05:00Z', sydney, '8 Dec 2026', '8 Dec 2026, 1:05 am'],
  ['2026-12-08T01:05:00+11:00', sydney, '8 Dec 2026', '8 Dec 2026, 1:05 am'],
  ['2026-12-08T03:05:00Z', {}, '8 Dec 2026', '8 Dec 2026, 3:05 am UTC'],
  ['2026-12-08T12:00:00Z', { timeZone: 'UTC' }, '8 Dec 2026', '8 Dec 2026, 12:00 pm UTC'],
  ['2026-12-08T00:30:00Z', { timeZone: 'Etc/UTC' }, '8 Dec 2026', '8 Dec 2026, 12:30 am'],
  ['2026-12-08T03:05:00Z', { timeZone: 'Nowhere/City' }, '8 Dec 2026', '8 Dec 2026, 3:05 am UTC'],
  ['2026-12-08T03:05:00Z', { year: false }, '8 Dec', '8 Dec 2026, 3:05 am UTC'],
  ['2026-12-08T03:05:00', {}, null, null],
  ['2026-12-40T03:05:00Z', {}, null, null],
  ['soon', {}, null, null],
  ['', {}, null, null],
  [null, {}, null, null],
  [undefined, {}, null, null],
])('%s with %o reads "%s" and "%s"', (value, options, date, dateTime) => {
  expect(plainDate(value, options)).toBe(date);
  expect(plainDateTime(value, options)).toBe(dateTime);
});

test('a zone keeps the name it was given, and an unknown one is none', () => {
  expect(validZone('Asia/Calcutta')).toBe('Asia/Calcutta');
  expect(validZone('Nowhere/City')).toBeUndefined();
  expect(validZone('')).toBeUndefined();
  expect(dayParts('2026-12-07T14:05:00Z', 'Australia/Sydney')).toEqual({ y: 2026, m: 12, d: 8 });
});
