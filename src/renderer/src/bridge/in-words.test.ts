/*
 * Checks how a failure and its next step are joined into one text, and that the step is dropped
 * while the service is away.
 */
import { expect, test } from 'vitest';
import { inWords } from './in-words.ts';

test.each([
  [{ message: 'It is full.', next: 'Free up space.' }, 'It is full. Free up space.'],
  [{ message: 'It is held.', next: 'Next: wait for it.' }, 'It is held. Wait for it.'],
  [{ message: 'It is full.' }, 'It is full.'],
  [{ message: 'The service is away.', next: 'Start it.', offline: true }, 'The service is away.'],
])('%j', (failure, words) => {
  expect(inWords(failure)).toBe(words);
});
