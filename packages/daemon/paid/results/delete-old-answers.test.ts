import { expect, test } from 'vitest';
import { claimIntentEntry, setIntentEntryOutcome } from '#engine/storage/spend/intent-entries.ts';
import { savePendingTask } from '#engine/storage/spend/pending-tasks.ts';
import { getCache, setCache } from '#engine/storage/spend/provider-cache.ts';
import { DAY_MS } from '#shared/durations.ts';
import { planIntent } from '#test/support/spend-store.ts';
import { startWorld } from '#test/world/world.ts';
import { deleteOldAnswers } from './delete-old-answers.ts';

test('a paid answer goes once it has expired, but not before it was stored', async () => {
  const { call, clock, service } = await startWorld({ dueTasks: [deleteOldAnswers] });
  const { dfs } = service.context.stores;
  const task = { namespace: 'serp_organic', paramsJson: '{}', ttlDays: 1 };
  setCache(dfs, { ...task, cacheKey: 'key', endpoint: '', responseData: [], costMicros: 600 });
  savePendingTask(dfs, {
    ...task,
    ...{ cacheKey: 'key', taskId: 'task', status: 'completed' },
    ...{ endpointPost: '', endpointGet: '', receiptTtlDays: 30, estimatedMicros: 600 },
  });
  planIntent(dfs, 'intent');
  setIntentEntryOutcome(dfs, 'intent', 0, 'submitted');
  const answerAfterADay = async () => {
    await clock.sleep(DAY_MS);
    await call('runs.runDue');
    return getCache(dfs, 'key', true);
  };
  expect(await answerAfterADay()).toMatchObject({ data: [] });
  claimIntentEntry(dfs, 'intent', 0);
  expect(await answerAfterADay()).toBeNull();
});
