/*
 * Checks how a question's key is taken apart and when a snooze ends. Both parsers must answer null
 * for text that does not fit, rather than a half-filled result.
 */
import { expect, test, vi } from 'vitest';
import { parseQuestionKey } from './question-key.ts';
import { snoozeForDays, snoozeUntilDay } from './snooze.ts';

// The last colon divides the two ids, so a:b:c gives the work order a:b and the event c. An empty
// id on either side names no question.
test.each([
  ['work-order-question:wo_1:ev_9', { workOrderId: 'wo_1', eventId: 'ev_9' }],
  ['work-order-question:a:b:c', { workOrderId: 'a:b', eventId: 'c' }],
  ['work-order-question:wo_1', null],
  ['work-order-question::ev_9', null],
  ['work-order-question:wo_1:', null],
  ['work-order:wo_1:ev_9', null],
])('%s names the question %j', (key, question) => {
  expect(parseQuestionKey(key)).toEqual(question);
});

test("a snooze ends after whole days, or at midnight on the owner's clock", () => {
  vi.stubEnv('TZ', 'Australia/Sydney');
  const now = new Date('2026-10-03T12:00:00Z');
  expect(snoozeForDays(7, now)).toBe('2026-10-10T12:00:00.000Z');
  // The clocks went forward in between.
  expect(snoozeUntilDay('2026-10-05', now)).toBe('2026-10-04T13:00:00.000Z');
  // The first day has already begun, the second lacks a digit, and the last is empty.
  for (const day of ['2026-10-03', '2026-10-5', '']) expect(snoozeUntilDay(day, now), day).toBeNull();
  vi.unstubAllEnvs();
});
