import { expect, test } from 'vitest';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { lookedUp, lookUpOutcome, validated } from './business-number.ts';

const formatted = '51 824 753 556';
const found: BridgeResult<'au.lookupAbn'> = {
  abn: '51824753556',
  formatted,
  checksumValid: true,
  abrQueried: true,
  entityName: 'Acme Pty Ltd',
  abnStatus: 'Active',
  gstRegistered: false,
  state: 'WA',
  postcode: '6160',
};
const unknown = { entityName: null, abnStatus: null, gstRegistered: null };

test.each<[string, Partial<typeof found>, string, string, boolean]>([
  ['in use', {}, `Valid ${formatted}`, `ABR verified "Acme Pty Ltd" (${formatted})`, true],
  [
    'cancelled',
    { abnStatus: 'Cancelled', note: 'Cancelled.' },
    `Cancelled: ${formatted}`,
    'Cancelled.',
    false,
  ],
  ['nobody’s', { ...unknown, note: 'No such.' }, `Not in the register: ${formatted}`, 'No such.', false],
  ['only checked', { ...unknown, abrQueried: false }, `Valid ${formatted}`, 'checksum verified.', true],
  [
    'no number',
    { ...unknown, abrQueried: false, checksumValid: false },
    'Invalid ABN',
    'is not a valid',
    false,
  ],
])('a number that is %s', (_what, part, label, text, isVerified) => {
  expect(lookedUp({ ...found, ...part }).label).toBe(label);
  expect(lookUpOutcome({ ...found, ...part })).toEqual({ text: expect.stringContaining(text), isVerified });
});

test('what is told below a number has its separators, with or without a name', () => {
  expect(lookedUp(found).detail).toBe('Entity: Acme Pty Ltd · GST: Not registered');
  const checked = validated({
    valid: false,
    normalized: '1',
    formatted: null,
    error: 'An ABN has 11 digits.',
  });
  expect(checked).toEqual({ tone: 'fail', label: 'Invalid ABN', detail: ' · An ABN has 11 digits.' });
});
