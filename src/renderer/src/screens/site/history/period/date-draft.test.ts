/*
 * Checks which dates a draft may hold and how it reads in words, with today fixed at 8 Dec 2026.
 */
import { expect, test } from 'vitest';
import { draftInWords, draftProblem } from './date-draft.ts';

/**
 * 28 days to 8 Dec start on 11 Nov, which leaves 10 Nov as the last day the comparison can end on.
 */
const OVERLAP = 'End the comparison by 10 Nov 2026 so the periods do not overlap.';

test.each([
  ['', null, 'Choose an end date.'],
  ['2026-12-08', null, null],
  ['2026-12-09', null, 'Choose today or an earlier date.'],
  ['0001-02-24', null, 'Choose a later date to include both periods.'],
  ['0001-02-25', null, null],
  ['2026-12-08', '', 'Choose a comparison date.'],
  ['2026-12-08', '2026-11-10', null],
  ['2026-12-08', '2026-11-11', OVERLAP],
  ['2026-12-08', '0001-01-27', OVERLAP],
])('28 days to %j beside those to %j: %s', (endDate, compareEndDate, problem) => {
  expect(draftProblem({ endDate, compareEndDate }, 28, '2026-12-08')).toBe(problem);
});

// Without a comparison date, 28 Dec less 28 days gives 30 Nov as the other end.
test('the days are told before they are applied', () => {
  // The platform's own range has narrow spaces around its dash.
  const plain = (text: string) => text.replace(/\s/g, ' ');
  expect(plain(draftInWords({ endDate: '2026-12-28', compareEndDate: null }, 28))).toBe(
    '1–28 Dec 2026 compared with 3–30 Nov 2026',
  );
});
