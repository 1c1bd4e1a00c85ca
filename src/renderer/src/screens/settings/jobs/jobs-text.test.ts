/*
 * Pins down the badges, sentences, durations, cancel rules and row names that jobs-text gives. The
 * cases about jobs spread a few fields over one shared waiting job, so changing a default there
 * touches many expectations at once.
 */
import { expect, test } from 'vitest';
import type { JobListItem } from '#bridge/calls/jobs-calls.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import {
  jobBadge,
  jobCancelState,
  jobCancelWording,
  jobDuration,
  jobOutcomeSentence,
  jobRowNames,
} from './jobs-text.ts';

const at = '2026-12-08T22:00:00Z';
const waiting: JobListItem = {
  id: 'job',
  kind: 'snapshot',
  siteUid: null,
  siteSlug: null,
  state: 'queued',
  terminal: false,
  paid: false,
  progress: { done: null, total: null, label: null },
  result: null,
  error: null,
  createdAt: at,
  startedAt: null,
  finishedAt: null,
  actor: 'owner',
  cancelRequested: false,
  attempts: 0,
  heartbeatAt: null,
  spendMicros: null,
};
/**
 * The code stays the same throughout because the cases differ only in message and next.
 */
const error = (message: string, next: string | null = null) => ({ code: 'internal', message, next });
const paused = { paused: true, resumeAfter: at, pauseReason: 'rate' };
/**
 * Formatted by the same function as the real sentence, so the expectation does not depend on the
 * time zone of the machine.
 */
const byItself = `It carries on by itself after ${formatTimestamp(at)}; days already collected are kept.`;

// The less obvious rows: an unknown pauseReason still counts as a pause and gets the quota text,
// while a resumeAfter that is no date turns the job back into an interrupted one. "Is the disk
// full?" keeps its own mark but "Make room" gains a full stop. For a backup check the text 'true'
// is not enough; only the boolean passes.
test.each<[Partial<JobListItem>, badge: string, sentence: string]>([
  [
    { state: 'interrupted', result: paused },
    'Paused',
    `Paused: Google kept answering that too many requests were being sent. ${byItself}`,
  ],
  [
    { state: 'interrupted', result: { ...paused, pauseReason: 'other' } },
    'Paused',
    `Paused: Google’s daily quota for this account is used up. ${byItself}`,
  ],
  [
    { state: 'interrupted', result: { ...paused, resumeAfter: 'soon' } },
    'Interrupted',
    'Interrupted: the background service stopped while it ran.',
  ],
  [
    { state: 'failed', error: error('Is the disk full?  ', 'Make room') },
    'Failed',
    'Failed: Is the disk full? Make room.',
  ],
  [{ state: 'failed' }, 'Failed', 'Failed: it stopped with an error the daemon did not describe.'],
  [{ state: 'succeeded', startedAt: at }, 'Finished', 'Finished.'],
  [{ state: 'succeeded', result: { outcome: 'failed' } }, 'Finished with a problem', 'The snapshot failed.'],
  [
    { state: 'succeeded', kind: 'backup_verify', result: { valid: 'true' } },
    'Finished with a problem',
    'The backup did not pass its check.',
  ],
  [{ state: 'succeeded', kind: 'backup_verify', result: { valid: true } }, 'Finished', 'Finished.'],
  [
    {
      state: 'succeeded',
      kind: 'backup_nightly',
      result: { outcome: 'skipped', reason: 'No folder is chosen.' },
    },
    'Finished with a problem',
    'No backup was made. No folder is chosen.',
  ],
  [
    { state: 'succeeded', kind: 'run_due', result: { errors: [{ message: 'No disk.' }] } },
    'Finished with a problem',
    'Some of the work failed.',
  ],
])('%o shows "%s"', (job, badge, sentence) => {
  // The row's own fields are spread last, so they win over the defaults.
  const listed = { ...waiting, terminal: true, ...job };
  expect([jobBadge(listed).label, jobOutcomeSentence(listed)]).toEqual([badge, sentence]);
});

// The values sit on the rounding edges: 59.6 s rounds to 60 and so becomes 1 min, 89 s is 1.48 min
// and 90 s is 1.5, and 3570 s is 59.5 min, which rounds up to a bare hour. An end before the start
// gives null.
test.each([
  [-1800, null],
  [12.4, '12 s'],
  [59.6, '1 min'],
  [89, '1 min'],
  [90, '2 min'],
  [3570, '1 h'],
  [3900, '1 h 5 min'],
])('%d seconds read %j', (seconds, words) => {
  const end = new Date(Date.parse(at) + seconds * 1000).toISOString();
  expect(jobDuration(at, end)).toBe(words);
});

test('a removal can’t be cancelled, and a paid run says what stays charged', () => {
  expect(jobCancelState({ ...waiting, kind: 'site_purge' })).toMatchObject({
    offered: false,
    reason: expect.stringContaining('removal'),
  });
  expect(jobCancelState(waiting).offered).toBe(true);
  // Still queued, so the wording for unstarted jobs comes before the one for paid runs; the
  // running copy below gets the latter.
  const paid = { ...waiting, kind: 'dfs_run', paid: true };
  expect(jobCancelWording(paid).lost).toBe('Nothing is sent and nothing is charged.');
  expect(jobCancelWording({ ...paid, state: 'running' }).kept).toContain('still charged');
});

test('rows that would have the same name are numbered', () => {
  // The twin differs only in its id, so its name collides and both are numbered. The crawl has
  // another label and stays without a number.
  const names = jobRowNames(
    [waiting, { ...waiting, id: 'twin' }, { ...waiting, id: 'crawl', kind: 'crawl' }],
    () => 'Acme',
  );
  const queued = `for Acme, queued ${formatTimestamp(at)}`;
  expect([...names.values()]).toEqual([
    `Snapshot job ${queued} (1 of 2)`,
    `Snapshot job ${queued} (2 of 2)`,
    `Site crawl job ${queued}`,
  ]);
});
