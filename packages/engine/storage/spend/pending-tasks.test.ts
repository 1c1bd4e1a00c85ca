/*
 * Checks how a pending task is saved, moved on, swept and used to refuse a repeat request. The
 * tests start from a store with a fixed clock and one task under cache key "key", sample 1, and
 * vary its task id and status. The form of the task id matters most: it decides whether a refusal
 * names an end time, and which ledger row's estimate can't be cleared yet.
 */
import { expect, test } from 'vitest';
import { planIntent, spendStore } from '#test/support/spend-store.ts';
import type { DfsStore } from './dfs-store.ts';
import {
  assertNotAmbiguous,
  expirePendingTasks,
  getPendingTask,
  listPendingTasks,
  markPendingStatus,
  type PendingTask,
  savePendingTask,
} from './pending-tasks.ts';
import { reserveSpend } from './reserve-spend.ts';
import { clearSpendEstimate } from './spend-estimates.ts';
import { markLedgerEstimate } from './spend-ledger.ts';

/** A store on 1 December, with one task whose result can be fetched for a week. */
function storeWithTask(task: Partial<PendingTask> = {}): DfsStore {
  const spend = spendStore();
  // The 900 milliseconds show that stored times are cut to whole seconds, not rounded up.
  spend.useClock(() => new Date('2026-12-01T14:05:00.900Z'));
  save(spend, task);
  return spend;
}

function save(spend: DfsStore, task: Partial<PendingTask>): void {
  savePendingTask(spend, {
    cacheKey: 'key',
    namespace: 'serp_organic',
    taskId: 'task-1',
    endpointPost: '/post',
    endpointGet: '/get',
    paramsJson: '{}',
    receiptTtlDays: 7,
    estimatedMicros: 600,
    ttlDays: 0,
    ...task,
  });
}

test('saving a task again replaces all of it, but never the task of another request', () => {
  const spend = storeWithTask({ siteUid: 'site-1' });
  markPendingStatus(spend, 'key', 1, 'failed', { actualMicros: 500, lastError: 'no luck' });
  // Neither a charge nor an error is given here: the 500 micros stay, while the error is wiped.
  markPendingStatus(spend, 'key', 1, 'submitted');
  expect(getPendingTask(spend, 'key')).toMatchObject({ actual_micros: 500, last_error: null });
  // The site isn't given this time, so it falls back to null rather than keeping site-1. The
  // charge starts again at 0, and the 0 days of ttlDays are raised to 1.
  save(spend, { taskId: 'task-2', estimatedMicros: 700 });
  expect(getPendingTask(spend, 'key')).toMatchObject({
    task_id: 'task-2',
    site_uid: null,
    submitted_at: '2026-12-01T14:05:00Z',
    receipt_expires_at: '2026-12-08T14:05:00Z',
    estimated_micros: 700,
    actual_micros: 0,
    status: 'submitted',
    ttl_days: 1,
  });
  const before = listPendingTasks(spend);
  // The upsert only resolves a clash of cache key and sample. A task id held under another key
  // fails instead, and the list must show that the first task survived.
  expect(() => save(spend, { cacheKey: 'other', taskId: 'task-2' })).toThrow('UNIQUE');
  expect(listPendingTasks(spend)).toEqual(before);
  // An empty list of states means no tasks; only a missing one means the open tasks.
  expect(listPendingTasks(spend, [])).toEqual([]);
});

const HELD = 'so it is not sent again until 8 Dec 2026, 2:05 pm UTC.';
const COLLECT = 'so it is not sent again.';

// An intent id has to match up to its closing colon: live-12 must not pass for the planned live-1.
// The intent queued-1 exists too, but isn't live, so its request can still be collected.
test.each([
  ['task-1', COLLECT],
  ['ambiguous:7:1', COLLECT],
  ['ambiguous:live:7', HELD],
  ['intent:live-1:0', HELD],
  ['intent:live-12:0', COLLECT],
  ['intent:queued-1:0', COLLECT],
])('a request that may have been sent as %s is not sent again', (taskId, ending) => {
  const spend = storeWithTask({ taskId, status: 'ambiguous' });
  planIntent(spend, 'live-1', { mode: 'live' });
  planIntent(spend, 'queued-1');
  const held = ending === HELD;
  expect(() => assertNotAmbiguous(spend, 'key')).toThrow(
    expect.objectContaining({
      code: 'conflict',
      message: expect.stringMatching(RegExp(`${RegExp.escape(ending)}$`)),
      details: {
        task_id: taskId,
        cache_key: 'key',
        sample_index: 1,
        ...(held && { held_until: '2026-12-08T14:05:00Z' }),
      },
      next: expect.stringMatching(held ? /^Next: nothing to collect/ : /^Next: Press Collect Results/),
    }),
  );
  // The override lets the held sample through, and sample 2 passes without one because it has no
  // task.
  assertNotAmbiguous(spend, 'key', 1, true);
  assertNotAmbiguous(spend, 'key', 2);
});

test('a held request can be sent again once the sweep has given it up, which leaves final tasks alone', () => {
  const spend = storeWithTask({ taskId: 'ambiguous:live:7', status: 'ambiguous' });
  save(spend, { cacheKey: 'done', taskId: 'task-2', status: 'completed' });
  // The receipt runs out exactly at 14:05:00, and that second already counts as expired: one
  // second earlier the sweep changes nothing and the request stays refused.
  expect(expirePendingTasks(spend, '2026-12-08T14:04:59Z')).toBe(0);
  expect(() => assertNotAmbiguous(spend, 'key')).toThrow();
  expect(expirePendingTasks(spend, '2026-12-08T14:05:00Z')).toBe(1);
  assertNotAmbiguous(spend, 'key');
  expect(getPendingTask(spend, 'done')?.status).toBe('completed');
});

// The first row reserved in a new store has id 1. Ids that name row 12 must not block it, and
// neither does "ambiguous:1", which lacks the closing colon.
test.each([
  ['ambiguous:1:0', false],
  ['ambiguous:live:1', false],
  ['ambiguous:live:1:3', false],
  ['ambiguous:12:0', true],
  ['ambiguous:live:12', true],
  ['ambiguous:1', true],
])(
  'while a task is held as %s, whether the possible charge of ledger row 1 can be cleared: %s',
  (taskId, clearable) => {
    // The task keeps the default status "submitted", so the hold rests on the task id and on the
    // task being open, not on the status "ambiguous".
    const spend = storeWithTask({ taskId });
    const id = reserveSpend(spend, { command: 'serp', endpoint: '/v3/serp', estimatedMicros: 600 });
    markLedgerEstimate(spend, id, 'Estimate: no answer');
    expect(clearSpendEstimate(spend, id, 'cleared')).toBe(clearable);
    markPendingStatus(spend, 'key', 1, 'expired');
    // Once the task is final, a blocked estimate can be cleared. One that was cleared above gives
    // false, as nothing is left to clear.
    expect(clearSpendEstimate(spend, id, 'cleared')).toBe(!clearable);
  },
);
