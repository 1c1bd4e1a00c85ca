import { expect, onTestFinished, test, vi } from 'vitest';
import type { AppJob } from '#bridge/records/app-job.ts';
import { standInBridge } from '#test/support/stand-in-bridge.ts';
import { subscribeAnnouncements } from '../announce/announce.ts';
import { followJob } from './follow-job.ts';
import { jobNumber } from './job-result.ts';
import { jobProblem } from './job-words.ts';
import { readBackupCheck } from './read-backup-check.ts';

const running: AppJob = {
  id: 'job',
  kind: 'crawl',
  siteUid: null,
  state: 'running',
  terminal: false,
  paid: false,
  progress: { done: null, total: null, label: null },
  result: null,
  error: null,
  createdAt: '2026-12-08T00:00:00Z',
  startedAt: null,
  finishedAt: null,
};
const locked = { code: 'internal', message: 'The store is locked.', next: 'Try again.' };

test.each<[Partial<AppJob>, string, string, string | null]>([
  [{ kind: 'backup_export', state: 'succeeded' }, 'The backup finished.', 'polite', null],
  [
    { state: 'interrupted', error: locked },
    'The crawl did not finish. It was interrupted. The store is locked.',
    'assertive',
    'It was interrupted before it finished. The store is locked. Try again.',
  ],
  [
    { kind: 'webhook_delivery', state: 'cancelled' },
    'The webhook delivery job did not finish. It was cancelled.',
    'assertive',
    'It was cancelled.',
  ],
])('a job is followed to its end, and that is said: %o', async (end, text, politeness, problem) => {
  const states = [running, running, { ...running, ...end, terminal: true }];
  standInBridge(() => ({ job: states.shift(), timedOut: false }));
  const said = vi.fn();
  onTestFinished(subscribeAnnouncements(said));
  const seen: string[] = [];
  const job = await followJob('job', ({ state }) => seen.push(state));
  expect(seen).toEqual(['running', 'running', end.state]);
  expect(said.mock.calls).toEqual([[text, politeness]]);
  expect(jobProblem(job)).toBe(problem);
});

test('a figure that a job does not tell is unknown, not 0', () => {
  expect(jobProblem(running)).toBe('It is still running.');
  expect(jobNumber(running, 'pages')).toBeNull();
  const result = { pages: '12', found: 0 };
  expect([jobNumber({ result }, 'pages'), jobNumber({ result }, 'found')]).toEqual([null, 0]);
});

test('a backup check has passed only when it says so, and tells only what it knows', () => {
  expect(readBackupCheck({ result: null })).toEqual({
    valid: false,
    blobCountVerified: null,
    dbIntegrity: {},
    errors: [],
    warnings: [],
  });
  const result = { valid: 'yes', dbIntegrity: { gsc: true, dfs: 'ok' }, errors: ['gsc.db is damaged.', 7] };
  expect(readBackupCheck({ result })).toMatchObject({
    valid: false,
    dbIntegrity: { gsc: true },
    errors: ['gsc.db is damaged.'],
  });
});
