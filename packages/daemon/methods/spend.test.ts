import { expect, test } from 'vitest';
import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import { listPendingTasks, savePendingTask } from '#engine/storage/spend/pending-tasks.ts';
import { reserveSpend } from '#engine/storage/spend/reserve-spend.ts';
import { markLedgerEstimate, settleSpend } from '#engine/storage/spend/spend-ledger.ts';
import { DAY_MS } from '#shared/durations.ts';
import { startWorld } from '#test/world/world.ts';
import { endLiveHoldsInTime } from '../paid/collect/end-live-holds.ts';

/** A paid request whose answer never came back, and the task that may still settle it. */
function unanswered(dfs: DfsStore, taskId: ((ledgerId: number) => string) | null): number {
  const request = { command: 'serp', endpoint: '/v3/serp', estimatedMicros: 2_000 };
  const ledgerId = reserveSpend(dfs, request);
  markLedgerEstimate(dfs, ledgerId, 'Estimate: no answer came back.');
  if (taskId) {
    savePendingTask(dfs, {
      cacheKey: `key ${ledgerId}`,
      namespace: 'serp_organic',
      taskId: taskId(ledgerId),
      endpointPost: request.endpoint,
      endpointGet: request.endpoint,
      paramsJson: '{}',
      receiptTtlDays: 1,
      estimatedMicros: 2_000,
      ttlDays: 7,
      status: 'ambiguous',
    });
  }
  return ledgerId;
}

test('a live request can be sent again once its hold has ended, a queued one is left to be collected', async () => {
  const { call, clock, service } = await startWorld({ dueTasks: [endLiveHoldsInTime] });
  const { dfs } = service.context.stores;
  unanswered(dfs, (id) => `ambiguous:live:${id}`);
  unanswered(dfs, (id) => `ambiguous:${id}:1`);
  await clock.sleep(DAY_MS / 2);
  await call('runs.runDue');
  expect(listPendingTasks(dfs)).toHaveLength(2);
  await clock.sleep(DAY_MS / 2);
  await call('runs.runDue');
  expect(listPendingTasks(dfs)).toMatchObject([{ task_id: 'ambiguous:2:1' }]);
});

test('an estimate counts until it is settled, or the owner clears it once nothing can settle it', async () => {
  const { call, clock, service } = await startWorld();
  const { dfs } = service.context.stores;
  const settled = unanswered(dfs, null);
  const live = unanswered(dfs, (id) => `ambiguous:live:${id}`);
  const queued = unanswered(dfs, (id) => `ambiguous:${id}:1`);

  const { estimates, totalMicros } = await call('spend.estimates');
  expect(totalMicros).toBe(6_000);
  expect(estimates).toMatchObject([
    { ledgerId: settled, waitingForPickup: false, estimatedMicros: 2_000, siteUid: null },
    { ledgerId: live, waitingForPickup: true, heldUntil: '2026-12-08T22:00:00Z' },
    { ledgerId: queued, waitingForPickup: true },
  ]);
  expect(estimates.map((estimate) => 'heldUntil' in estimate)).toEqual([false, true, false]);

  settleSpend(dfs, settled, 1_500);
  expect(await call('spend.clearEstimate', { ledgerId: settled })).toEqual({
    ledgerId: settled,
    cleared: false,
    clearedMicros: 0,
    status: 'settled',
  });
  for (const ledgerId of [live, queued]) {
    await expect(call('spend.clearEstimate', { ledgerId })).rejects.toMatchObject({ code: 'conflict' });
  }
  await expect(call('spend.clearEstimate', { ledgerId: 99 })).rejects.toMatchObject({ code: 'not_found' });

  await clock.sleep(DAY_MS);
  const open = listPendingTasks(dfs);
  expect((await call('spend.estimates')).estimates).toMatchObject([
    { ledgerId: live, waitingForPickup: false },
    // The provider can still be asked for it.
    { ledgerId: queued, waitingForPickup: true },
  ]);
  expect(listPendingTasks(dfs)).toEqual(open);
  expect(await call('spend.clearEstimate', { ledgerId: live })).toEqual({
    ledgerId: live,
    cleared: true,
    clearedMicros: 2_000,
    status: 'error',
  });
  expect(await call('spend.estimates')).toMatchObject({ totalMicros: 2_000 });
});
