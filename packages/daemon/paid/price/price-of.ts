import { getPendingTask } from '#engine/storage/spend/pending-tasks.ts';
import { getCache } from '#engine/storage/spend/provider-cache.ts';
import type { PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { sumOf } from '#shared/sum.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { type PaidTask, planTasks } from './plan-tasks.ts';

export interface Price {
  estimatedMicros: number;
  /** Tasks whose answer is there already, or was bought and is on its way. */
  known: number;
  toBuy: number;
}

/** What is still to be paid for a payload at this moment. */
export function priceOf({ stores }: Stored, payload: PaidRunPayload): Price {
  const { tasks } = planTasks(stores, payload);
  const toBuy = tasks.filter((task) => !isBought(stores, task));
  return {
    estimatedMicros: sumOf(toBuy, ({ estimatedMicros }) => estimatedMicros),
    known: tasks.length - toBuy.length,
    toBuy: toBuy.length,
  };
}

export function isBought(
  { dfs }: Pick<ServiceContext['stores'], 'dfs'>,
  { cacheKey, sampleIndex }: PaidTask,
): boolean {
  const status = getPendingTask(dfs, cacheKey, sampleIndex)?.status;
  return status === 'submitted' || (status === 'completed' && getCache(dfs, cacheKey) !== null);
}
