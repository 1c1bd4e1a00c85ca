/*
 * Checks the tone and the pips of one summary against each other's counts, at the edges of the
 * rules.
 */
import { expect, test } from 'vitest';
import { confidenceTone, runPips } from './answer-rules.ts';

test.each([
  [0, 0, 0, 'neutral', 'pending pending pending'],
  [3, 2, 1, 'pass', 'cited mentioned missed'],
  [3, 1, 0, 'warn', 'mentioned missed missed'],
  [2, 0, 0, 'fail', 'missed missed pending'],
  [7, 4, 0, 'warn', 'mentioned mentioned mentioned mentioned missed'],
  [10, 7, 7, 'pass', 'cited cited cited cited cited'],
])(
  '%i runs that name the business %i times and link it %i times',
  (totalRuns, mentionedCount, citedCount, tone, pips) => {
    // A rate of 0 stays fixed while the tones vary, which shows that only a null rate matters to
    // them.
    const summary = { totalRuns, mentionedCount, citedCount, mentionRate: 0 };
    expect(confidenceTone(summary)).toBe(tone);
    expect(confidenceTone({ ...summary, mentionRate: null })).toBe('neutral');
    expect(runPips(summary).join(' ')).toBe(pips);
  },
);
