import { expect, test } from 'vitest';
import { safeJsonObject } from './safe-json-object.ts';

test.each([undefined, null, '', 'null', '[1]', '5', '"text"', '{oops'])(
  'stored text %j reads as an empty object',
  (text) => expect(safeJsonObject(text)).toEqual({}),
);

test('a stored object reads as itself', () => {
  expect(safeJsonObject('{"a":{"b":1}}')).toEqual({ a: { b: 1 } });
});
