import { expect, test } from 'vitest';
import { factSourceLabel, factValueText } from './fact-text.ts';

test.each([
  ['abr_lookup', 'ABR lookup'],
  ['owner_confirmed', 'Owner confirmed'],
  ['gsc_api_import', 'GSC API import'],
  ['__', '__'],
])('the source %s reads "%s"', (kind, words) => {
  expect(factSourceLabel(kind)).toBe(words);
});

test.each([
  ['"12 Pier St"', '12 Pier St'],
  ['true', 'true'],
  ['null', 'null'],
  ['["a"]', '["a"]'],
  ['not JSON', 'not JSON'],
])('the stored value %s reads %s', (stored, text) => {
  expect(factValueText(stored)).toBe(text);
});
