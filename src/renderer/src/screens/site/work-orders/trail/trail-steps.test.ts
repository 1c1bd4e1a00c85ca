/*
 * Pins down how an order's stage and evidence turn into the current step, the visible verdict and
 * the text of each step. The cases build orders from small factories and name just the fields that
 * matter to them.
 */
import { expect, test } from 'vitest';
import type { TrailOrder } from '#shared/releases/verification-trail.ts';
import { currentStep, steps, visibleVerdict } from './trail-steps.ts';

const DEPLOYMENT = { date: '2026-11-05', confirmedAt: '2026-11-05T01:00:00Z', commitSha: null };
/**
 * Cast from a fragment, because the tests ask only whether this very object comes back.
 */
const VERDICT = { label: 'Prices' } as TrailOrder['verdict'];

const page = (state: TrailOrder['live'][number]['state']) => ({
  ...{ url: 'https://a.example/', path: '/', checkedAt: null, failedChecks: [] },
  state,
});
/**
 * The part is spread last and so overrides the defaults, which describe an order in work without
 * any evidence or pages.
 */
const order = (part: Partial<TrailOrder>): TrailOrder => ({
  ...{
    id: 'wo',
    title: 'Prices',
    status: 'merged',
    createdAt: '',
    targets: [],
    reason: '',
    canConfirm: false,
  },
  ...{ source: null, submission: null, mergeCommit: null, release: null, deployment: null, verdict: null },
  ...{ live: [], stage: 'work' },
  ...part,
});

// Blocked orders have no fixed step, so the first three cases add evidence bit by bit and see the
// step move on. The last takes the ordinary way through the stage table.
test.each<[Partial<TrailOrder>, string]>([
  [{ stage: 'blocked' }, 'submission'],
  [{ stage: 'blocked', mergeCommit: 'a07d3f21' }, 'deployment'],
  [{ stage: 'blocked', mergeCommit: 'a07d3f21', deployment: DEPLOYMENT }, 'live'],
  [{ stage: 'review' }, 'verdict'],
])('an order with %j opens on its %s', (part, step) => {
  expect(currentStep(order(part))).toBe(step);
});

test('a verdict is shown only once every page is live', () => {
  // Meets the conditions on stage and deployment; the expectations below vary the pages, then take
  // the deployment away, then the stage. An empty page list must give null too.
  const measured = { stage: 'measuring', deployment: DEPLOYMENT, verdict: VERDICT } as const;
  const shown = (part: Partial<TrailOrder>) => visibleVerdict(order({ ...measured, ...part }));
  expect(shown({ live: [page('passed')] })).toBe(VERDICT);
  expect(shown({ live: [page('passed'), page('pending')] })).toBeNull();
  expect(shown({ live: [] })).toBeNull();
  expect(shown({ live: [page('passed')], deployment: null })).toBeNull();
  expect(shown({ live: [page('passed')], stage: 'blocked' })).toBeNull();
});

test.each<[Partial<TrailOrder>, string, string]>([
  [{}, 'live', 'pending No eligible pages'],
  [{ live: [page('pending')] }, 'live', 'pending Not checked yet'],
  [{ live: [page('passed'), page('failed')] }, 'live', 'failed 1 of 2 passed'],
  [
    { submission: { commitSha: 'c81e6aa4d1', submittedAt: '', build: 'failed', claimsPassed: true } },
    'submission',
    'failed Submitted · c81e6aa4',
  ],
  [
    { submission: { commitSha: '', submittedAt: '', build: 'not_checked', claimsPassed: null } },
    'submission',
    'done No commit recorded',
  ],
])('with %j the step "%s" is %s', (part, step, wanted) => {
  // State and info are joined so that one string covers both. Ten characters of commit go in and
  // eight come out, and an empty commit still counts as done.
  const { state, info } = steps(order(part)).find(({ id }) => id === step)!;
  expect(`${state} ${info}`).toBe(wanted);
});
