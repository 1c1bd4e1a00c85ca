import { expect, test } from 'vitest';
import { validateAbn } from './validate-abn.ts';

test.each([
  ['51 824 753 556', '51 824 753 556'],
  ['ABN: 51-824-753-556', '51 824 753 556'],
  ['53004085616', '53 004 085 616'],
  ['51 824 753 557', null],
  ['15 824 753 556', null],
  // Its weighted sum fits, but no ABN begins with 0.
  ['00 000 000 019', null],
  ['5182475355', null],
  ['51 824 753 556 1', null],
  ['51 824 753 55O', null],
  ['', null],
])('%s', (text, formatted) => {
  const { valid, error, ...checked } = validateAbn(text);
  expect({ valid, formatted: checked.formatted }).toEqual({ valid: formatted !== null, formatted });
  expect(error === undefined).toBe(valid);
});
