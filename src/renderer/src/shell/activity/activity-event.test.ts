/*
 * Checks how logged actions are sorted into reads and writes, and how payloads are printed.
 */
import { expect, test } from 'vitest';
import { isWriteAction, prettyJson } from './activity-event.ts';

// The last row guards against inherited object keys: "constructor" must not pass for a method.
// "Facts_Import" shows that hints ignore case.
test.each([
  ['paid.confirm', '{}', true],
  ['inbox.dismiss', '{}', true],
  ['runs.list', '{}', false],
  ['reports.preview', '{}', false],
  ['work_order_ask', '{"method":"workOrders.ask"}', true],
  ['Facts_Import', 'no JSON', true],
  ['sites_find', '{"method":"constructor"}', false],
])('%s %s writes: %s', (toolOrAction, payloadJson, writes) => {
  expect(isWriteAction({ toolOrAction, payloadJson })).toBe(writes);
});

test('a payload is laid out for reading, unless it is no JSON', () => {
  expect(prettyJson('{"pages":3}')).toBe('{\n  "pages": 3\n}');
  expect(prettyJson('{"pages":')).toBe('{"pages":');
});
