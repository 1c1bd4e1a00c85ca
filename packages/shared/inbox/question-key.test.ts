import { expect, test } from 'vitest';
import { parseQuestionKey, questionKey } from './question-key.ts';

test.each([
  ['work-order-question:wo_1:ev_9', { workOrderId: 'wo_1', eventId: 'ev_9' }],
  ['work-order-question:a:b:c', { workOrderId: 'a:b', eventId: 'c' }],
])('%s names the question %j, and the other way round', (key, question) => {
  expect(parseQuestionKey(key)).toEqual(question);
  expect(questionKey(question)).toBe(key);
});

test.each([
  'work-order-question:wo_1',
  'work-order-question::ev_9',
  'work-order-question:wo_1:',
  'work-order:wo_1:ev_9',
])('%s names none', (key) => {
  expect(parseQuestionKey(key)).toBeNull();
});
