/*
 * Checks which reason is given when the radar can't estimate, and how small, zero and large gains
 * are worded. Each row of the table overrides a few fields of a complete window and names a part
 * of the expected text.
 */
import { expect, test } from 'vitest';
import type { OpportunityRadar } from '#shared/search/opportunity-radar.ts';
import { gain, unavailable } from './radar-words.ts';

/**
 * A complete window, for which the answer is null. The cast leaves out the fields that unavailable
 * does not read.
 */
const whole = { linked: true, windowDays: 28, finalDays: 28, truncatedDays: 0 } as OpportunityRadar;
const answer = { observedThrough: '2026-12-06', quickWinBasis: null };

test.each<[string, object, object, string | null]>([
  ['a whole window', {}, {}, null],
  [
    'a site that is not linked',
    { linked: false },
    { observedThrough: null },
    'Link a Search Console property',
  ],
  ['no final day', {}, { observedThrough: null }, 'Run a free snapshot'],
  [
    'a day that is missing, and one cut short',
    { finalDays: 27, truncatedDays: 1 },
    {},
    '27 of 28 final days collected for queries by page. Google cut short 1 day. Estimates need a complete window',
  ],
  ['a short window', { windowDays: 7, finalDays: 7 }, {}, '7 of 7 final days'],
  [
    'a window that the service refused',
    {},
    { quickWinBasis: { status: 'rejected', windowDays: 7, basisDays: 28, reason: null } },
    'Select a window of at least 28 days.',
  ],
])('%s', (_, radar, data, reason) => {
  const said = unavailable({ ...answer, ...data }, { ...whole, ...radar });
  if (reason === null) expect(said).toBeNull();
  else expect(said).toContain(reason);
});

test('a gain of less than one click is still one', () => {
  // 0.4 must not read as 0, and 1,234.5 is rounded up to a whole click.
  expect([0, 0.4, 1_234.5].map(gain)).toEqual(['0', '<1', '+1,235']);
});
