/*
 * Pins the exact sentences and figures that a release's read-back is told in. Two metric tests,
 * one for clicks and one for position, and one finished read-back built from them serve as the
 * base, and the cases spread them with only the fields that matter changed. The tests go from the
 * whole explanation down to its parts: headline, readiness, single changes, blockers and at last
 * the number formats.
 */
import { expect, test } from 'vitest';
import {
  describeChange,
  describeReadBackBlocker,
  explainReadBack,
  formatPValue,
  formatReadBackEffect,
  formatReadBackThreshold,
  formatReadBackValue,
  type ReadBackBlocker,
  type ReadBackInput,
  type ReadBackMetricTest,
  readBackTestLabel,
  readinessText,
  trimNumber,
} from './read-back-text.ts';

/**
 * The figures agree with each other: 17.5 against 12.3 is a rise of about 0.42, which is over the
 * threshold of 0.2, and the p-value is below alpha.
 */
const clicks: ReadBackMetricTest = {
  metric: 'clicks',
  role: 'primary',
  test: 'exact_conditional_poisson_rate',
  pre_value: 12.3,
  post_value: 17.5,
  effect: { kind: 'relative_change', value: 0.42, threshold: 0.2, baseline_zero: false },
  p_value: 0.0003,
  alpha: 0.05,
  outcome: 'decisive',
  direction: 'improved',
};
/**
 * A lower position is better, so 6.8 after 8.4 is an effect of -1.6 and still "improved". The
 * decisive outcome and the direction come from the clicks test.
 */
const position: ReadBackMetricTest = {
  ...clicks,
  metric: 'position',
  role: 'secondary',
  test: 'welch_t_weighted_daily_position',
  pre_value: 8.4,
  post_value: 6.8,
  effect: { kind: 'absolute_change', value: -1.6, threshold: 1, baseline_zero: false },
};
/**
 * The secondary test stands first on purpose: choosing clicks then shows that the role decides,
 * not the order.
 */
const worked: ReadBackInput = {
  verdict: 'worked',
  isFinal: true,
  readyDate: null,
  windowDays: 28,
  preStart: '2026-11-01',
  preEnd: '2026-11-28',
  postStart: '2026-12-02',
  postEnd: '2026-12-29',
  blockers: [],
  metricTests: [position, clicks],
};
/**
 * Everything but the reason starts as null, so a case spells out just the fields its sentence
 * depends on.
 */
const blocker = (reason: string, more: Partial<ReadBackBlocker> = {}): ReadBackBlocker => ({
  reason,
  metric: null,
  unit: null,
  have: null,
  need: null,
  ...more,
});

test('a verdict is told by the metric that decided it', () => {
  expect(explainReadBack(worked)).toEqual({
    headline:
      'Clicks per day rose 42% (12.3 to 17.5), 28 days before (1 to 28 Nov 2026) compared with 28 days after (2 to 29 Dec 2026). That is more than the 20% that counts as meaningful and passed the exact Poisson rate test at the 5% level.',
    decidedBy: clicks,
    windows: '28 days before (1 to 28 Nov 2026) compared with 28 days after (2 to 29 Dec 2026)',
    missing: [],
    readiness: null,
    provisional: false,
  });
  // Clicks are primary and decisive but improved, so the secondary test is the only one that
  // agrees with a regressed verdict. `toBe` asks for that very object.
  const regressed = { ...position, direction: 'regressed' } as const;
  const other = { ...worked, verdict: 'regressed', metricTests: [clicks, regressed] } as const;
  expect(explainReadBack(other).decidedBy).toBe(regressed);
});

// Both metric tests stay "improved" in these rows, so neither can back the regressed verdict in
// the first one. In the last row each window starts and ends on the same day, so its range shrinks
// to a single date.
test.each<[Partial<ReadBackInput>, string]>([
  [
    { verdict: 'regressed', blockers: [blocker('mixed_signals')] },
    'Signed off as regressed; no test result is stored for this verdict.',
  ],
  [{ verdict: 'waiting_gsc_lag' }, 'Waiting for final Search Console data after the release.'],
  [{ verdict: 'inconclusive', postEnd: null }, 'No decisive change yet.'],
  [
    { verdict: 'inconclusive', windowDays: 1, preStart: '2026-11-28', postEnd: '2026-12-02' },
    'No decisive change, 1 days before (28 Nov 2026) compared with 1 days after (2 Dec 2026).',
  ],
])('without a deciding test, %j reads "%s"', (input, headline) => {
  // `toMatchObject` passes over fields it is not given, such as the windows, which differ by row.
  // The blocker lines are taken out to be compared exactly: they are empty even in the first row,
  // since a signed-off verdict drops its blockers.
  const { missing, ...explained } = explainReadBack({ ...worked, ...input });
  expect(explained).toMatchObject({ headline, decidedBy: null });
  expect(missing).toEqual([]);
});

const missing = [blocker('not_significant')];
// The base is final and "worked", so a row without `isFinal: false` tests the final branch. There,
// blockers give a text only when the verdict is inconclusive. "soon" is no date and is shown as it
// was written.
test.each<[Partial<ReadBackInput>, string | null]>([
  [
    { isFinal: false, readyDate: '2026-12-08' },
    'Provisional: final once the full window is in, expected 8 Dec 2026.',
  ],
  [{ verdict: 'inconclusive', isFinal: false, readyDate: 'soon' }, 'Expected to be ready soon.'],
  [{ isFinal: false }, 'Expected to resolve as more data arrives; the date is not known yet.'],
  [{ verdict: 'inconclusive', blockers: missing }, 'Waiting for more data will not resolve this.'],
  [{ verdict: 'inconclusive' }, null],
  [{ blockers: missing }, null],
])('when it is ready: %j', (input, text) => {
  expect(readinessText({ ...worked, ...input })).toBe(text);
});

// These rows cover the singular "1 place", a missing effect, and a rise from zero, for which no
// percentage exists. A missing earlier value leaves out the figures in brackets.
test.each<[ReadBackMetricTest, string]>([
  [position, 'Average position improved by 1.6 places (8.4 to 6.8)'],
  [
    { ...position, pre_value: null, effect: { ...position.effect, value: -1 } },
    'Average position improved by 1 place',
  ],
  [{ ...position, effect: { ...position.effect, value: null } }, 'Average position changed (8.4 to 6.8)'],
  [
    {
      ...clicks,
      pre_value: 0,
      post_value: 3.2,
      effect: { ...clicks.effect, value: null, baseline_zero: true },
    },
    'Clicks per day went from none to 3.2',
  ],
  [{ ...clicks, effect: { ...clicks.effect, value: -0.08 } }, 'Clicks per day fell 8% (12.3 to 17.5)'],
])('%j: %s', (test, text) => {
  expect(describeChange(test)).toBe(text);
});

// Figures are rounded before they are worded: 1.04 becomes "1 place" and 0.124 becomes 12%. Counts
// need both `have` and `need`, or the line falls back to "Not enough". An unknown reason is shown
// with spaces for its underscores.
test.each<[ReadBackBlocker, string]>([
  [
    blocker('insufficient_baseline_days', { have: 9, need: 14 }),
    '9 of 14 baseline days before the release have Search Console data.',
  ],
  [blocker('awaiting_final_post_days'), 'Not enough days after the release have final Search Console data.'],
  [blocker('insufficient_clicks', { have: 3, need: 20 }), '3 of 20 clicks across both windows.'],
  [
    blocker('not_significant', { metric: 'ctr' }),
    'The change in click-through rate is within normal day-to-day variation; it did not pass the test.',
  ],
  [
    blocker('not_significant', { metric: 'clicks', unit: 'effect', have: 0.8 }),
    'Clicks per day rose 80%, but that may well have happened without this release.',
  ],
  [
    blocker('not_significant', { metric: 'clicks', unit: 'effect', have: -0.5 }),
    'Clicks per day fell 50%, but that may well have happened without this release.',
  ],
  [
    blocker('not_significant', { metric: 'clicks', unit: 'effect' }),
    'Clicks per day rose from none, but that may well have happened without this release.',
  ],
  [
    blocker('effect_too_small', { metric: 'position', unit: 'effect', have: 1.04, need: 1.5 }),
    'Average position moved 1 place; a move of 1.5 counts as meaningful.',
  ],
  [
    blocker('effect_too_small', { metric: 'clicks', unit: 'effect', have: 0.124, need: 0.2 }),
    'The change in clicks per day is 12%; 20% counts as meaningful.',
  ],
  [blocker('effect_too_small'), 'The change in the change is too small to count as meaningful.'],
  [blocker('moon_in_the_way'), 'moon in the way'],
])('%j: %s', (missing, line) => {
  expect(describeReadBackBlocker(missing)).toBe(line);
});

test('figures have no more decimals than they need, and what is missing stays missing', () => {
  // 1.005 is stored as slightly less than that, so two decimals give 1.00, which is cut to "1".
  expect([trimNumber(12.5, 1), trimNumber(3, 1), trimNumber(-0.04, 1), trimNumber(1.005, 2)]).toEqual([
    '12.5',
    '3',
    '0',
    '1',
  ]);
  // 99.96 is below 100, so it gets one decimal and only then rounds up to "100"; 150.4 is above
  // and gets none.
  const values = [99.96, 150.4, 12.34, null, Number.NaN].map((value) => formatReadBackValue('clicks', value));
  expect(values).toEqual(['100', '150', '12.3', null, null]);
  expect([formatReadBackValue('ctr', 0.0345), formatReadBackValue('position', 123.45)]).toEqual([
    '3.45%',
    '123.5',
  ]);
  const effect = (value: number | null) => formatReadBackEffect({ effect: { ...clicks.effect, value } });
  // -0.4% rounds to zero and has to lose its minus sign as well.
  expect([0.42, -0.08, -0.004, null].map(effect)).toEqual(['+42%', '-8%', '0%', null]);
  expect([formatReadBackEffect(position), formatReadBackThreshold(position)]).toEqual([
    '-1.6 positions',
    '1 position',
  ]);
  expect([0.00004, 0.0123, 0.05, null].map(formatPValue)).toEqual(['< 0.0001', '0.0123', '0.05', null]);
  expect(readBackTestLabel('a_new_test')).toBe('a new test');
});
