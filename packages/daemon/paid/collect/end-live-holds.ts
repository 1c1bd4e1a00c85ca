import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import {
  isLiveHoldRow,
  listPendingTasks,
  markPendingStatus,
  type PendingTaskRow,
} from '#engine/storage/spend/pending-tasks.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../../jobs/due-task.ts';

/**
 * Lets live requests whose answers never came back be sent again once their time is up. Queued ones stay: the provider
 * can still be asked for them, which is free.
 */
export const endLiveHoldsInTime: DueTask = {
  name: 'end_live_holds',
  isDue: (_lastDone, { stores }) => endedHolds(stores.dfs).length > 0,
  async run({ service: { stores } }) {
    endLiveHolds(stores.dfs);
    return {};
  },
};

export function endLiveHolds(dfs: DfsStore): void {
  joinWrites(dfs.db, () => {
    for (const { cache_key, sample_index, last_error } of endedHolds(dfs)) {
      markPendingStatus(dfs, cache_key, sample_index, 'expired', { lastError: last_error });
    }
  });
}

function endedHolds(dfs: DfsStore): PendingTaskRow[] {
  const now = isoUtcNow(dfs.nowFn());
  return listPendingTasks(dfs).filter((task) => task.receipt_expires_at <= now && isLiveHoldRow(dfs, task));
}
