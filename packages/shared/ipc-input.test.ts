import { expect, test } from 'vitest';
import { ipcInput } from './ipc-input.ts';

const refused = (message: string) => ({ ok: false, message });
const nested = (levels: number): unknown => (levels === 0 ? null : [nested(levels - 1)]);

test('plain data passes as it is, absent input as an empty record', () => {
  const child = { on: true, none: undefined };
  const input = { text: 'a', list: [1, null, child], child };
  expect(ipcInput(input)).toEqual({ ok: true, value: input });
  expect(ipcInput(undefined)).toEqual({ ok: true, value: {} });
  expect(ipcInput(Object.assign(Object.create(null), { Constructor: 1 })).ok).toBe(true);
});

test.each([[[]], ['text'], [5], [new Date(0)]])('%o is no input', (input) => {
  expect(ipcInput(input)).toEqual(refused('Operation input must be an object.'));
});

test('each limit lets its last value through and nothing beyond', () => {
  expect(ipcInput({ a: Array(49_998).fill(0) }).ok).toBe(true);
  expect(ipcInput({ a: Array(49_999).fill(0) })).toEqual(refused('Operation input holds too many values.'));
  expect(ipcInput({ a: nested(31) }).ok).toBe(true);
  expect(ipcInput({ a: nested(32) })).toEqual(refused('Operation input is nested too deeply.'));
  expect(ipcInput({ a: 'x'.repeat(1_048_575) }).ok).toBe(true);
  expect(ipcInput({ a: 'x'.repeat(1_048_576) })).toEqual(refused('Operation input is too large.'));
});

test.each([
  [{ a: [Number.NaN] }, 'Numbers in operation input must be finite.'],
  [{ a: new Date(0) }, 'Operation input may hold only text, numbers, booleans, lists, and plain objects.'],
  [{ a: 1n }, 'Operation input may hold only text, numbers, booleans, lists, and plain objects.'],
  [{ a: [{ constructor: 1 }] }, 'The field name "constructor" is not allowed.'],
  [JSON.parse('{"a": {"__proto__": 1}}'), 'The field name "__proto__" is not allowed.'],
  [
    Object.defineProperty({}, 'prototype', { value: 1, enumerable: false }),
    'The field name "prototype" is not allowed.',
  ],
])('%o is refused', (input, message) => {
  expect(ipcInput(input)).toEqual(refused(message));
});

test('a record inside itself is refused', () => {
  const input: Record<string, unknown> = {};
  input.list = [input];
  expect(ipcInput(input)).toEqual(refused('Operation input must not contain circular references.'));
});
