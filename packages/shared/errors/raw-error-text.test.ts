import { expect, test } from 'vitest';
import { findRawErrorText, hasRawErrorText } from './raw-error-text.ts';

test.each([
  ['SQLITE_BUSY', true],
  ['Unique Constraint Failed', true],
  ['open failed: ENOENT', true],
  ['a SILENOENTRY', false],
  ['Meet at 10:30:00', false],
  ['Look at /prices for more', false],
  ['Broken\n    at async run (file:///app/run.ts:10:5)', true],
  ['at C:\\app\\run.js:1:2', true],
  ['Broken\n  at node:internal/fs:1:2', true],
])('%j is raw: %s', (text, raw) => {
  expect(hasRawErrorText(text)).toBe(raw);
});

test('raw text is found with its place, shortened', () => {
  const long = `SQLITE${'x'.repeat(494)}`;
  expect(findRawErrorText({ name: 'fine', problems: ['fine', { text: long }] })).toEqual([
    { path: '$.problems[1].text', pattern: 'SQLite code', text: `${long.slice(0, 199)}…` },
  ]);
});

test('the walk ends with its budget and at its depth', () => {
  const list = (length: number) => [...Array(length).fill('fine'), 'SQLITE'];
  expect(findRawErrorText(list(19_998))).toHaveLength(1);
  expect(findRawErrorText(list(19_999))).toEqual([]);
  const nested = (levels: number): unknown => (levels === 0 ? 'SQLITE' : [nested(levels - 1)]);
  expect(findRawErrorText(nested(24))).toHaveLength(1);
  expect(findRawErrorText(nested(25))).toEqual([]);
});
