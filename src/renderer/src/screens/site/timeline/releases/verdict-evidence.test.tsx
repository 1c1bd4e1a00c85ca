/*
 * Renders the evidence of a release to static markup and compares its words with what each state
 * should say. The releases are made by wordsOf from a few fields over common defaults, so a case
 * names only what matters to it. No DOM is needed, as the component is only turned into a string.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import type {
  ReadBackBlocker,
  ReadBackMetrics,
  ReadBackMetricTest,
  ReleaseCard,
} from '#bridge/records/release-card.ts';
import { VerdictEvidence } from './verdict-evidence.tsx';

const WAITING = 'Waiting for final Search Console data after the release.';

/**
 * A rise from zero has no relative change, hence the null effect beside baseline_zero, and here no
 * p-value either. One row thus brings out both reasons, while its threshold of 0.2 reads as 20%.
 */
const untested = {
  metric: 'clicks',
  role: 'primary',
  test: 'exact_conditional_poisson_rate',
  pre_value: 0,
  post_value: 3.2,
  effect: { kind: 'relative_change', value: null, threshold: 0.2, baseline_zero: true },
  p_value: null,
  alpha: 0.05,
  floor: null,
  outcome: 'insufficient_evidence',
  direction: null,
} as ReadBackMetricTest;

function wordsOf(verdict: ReleaseCard['verdict'], metrics: Partial<ReadBackMetrics> | null): string {
  // The fields of a case come last and win over the defaults. Null metrics must stay null, which
  // the && below sees to, since that is the state of a release not evaluated yet.
  const whole = { isFinal: false, blockers: [], metricTests: [], evidenceSource: 'live', ...metrics };
  const release = { verdict, metrics: metrics && whole } as unknown as ReleaseCard;
  return renderToStaticMarkup(<VerdictEvidence release={release} />);
}

// Each pattern also fixes the order of the words: what stands before .* has to come earlier in the
// markup.
test.each<[string, ReleaseCard['verdict'], Partial<ReadBackMetrics> | null, RegExp]>([
  ['nothing evaluated', null, null, /Read-back not evaluated yet.*No read-back evaluated/],
  ['no verdict', null, {}, new RegExp(WAITING)],
  [
    'a sign-off without tests',
    'worked',
    { evidenceSource: 'signed_legacy', summary: 'As stored' },
    /As stored/,
  ],
  [
    'a provisional sign-off on its full window',
    'regressed',
    { evidenceSource: 'reevaluated', provisionalSignedVerdict: 'worked', isFinal: true },
    /provisionally as Worked; re-evaluated.*Signed off as regressed/,
  ],
  ['a provisional verdict', 'worked', { readyDate: '2026-12-08' }, /Provisional · final 8 Dec 2026 \(Search/],
  [
    'a test from nothing',
    'inconclusive',
    { metricTests: [untested], siteFinalDataDate: '2026-12-06' },
    /0.*3\.2.*Unknown: Undefined from a zero baseline.*20%.*Unknown: Not tested.*Not enough data.*6 Dec 2026/,
  ],
  [
    'a verdict that was taken back',
    'inconclusive',
    {
      metricTests: [{ ...untested, outcome: 'not_significant' }],
      blockers: [
        { reason: 'not_significant', metric: 'clicks', unit: 'effect', have: null } as ReadBackBlocker,
      ],
    },
    /rose from none, but that may well have happened without this release.*May have other causes/,
  ],
])('the evidence of %s', (_of, verdict, metrics, words) => {
  expect(wordsOf(verdict, metrics)).toMatch(words);
});

// The method text sits inside the part that unfolds, so with no tests it must be gone too, even
// though a summary is given.
test('without tests there is nothing to unfold, and without a day nothing is provisional until then', () => {
  const words = wordsOf('worked', { methodSummary: 'How', siteFinalDataDate: '2026-12-06' });
  expect(words).not.toMatch(/<details|How|Provisional/);
  expect(words).toContain('the date is not known yet');
});
