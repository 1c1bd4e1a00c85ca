import { listMaterialisableEntries } from '#engine/storage/spend/intent-entries.ts';
import { pruneExpiredCache } from '#engine/storage/spend/provider-cache.ts';
import type { DueTask } from '../../jobs/due-task.ts';
import { dailyFrom } from '../../jobs/schedules.ts';

/** Deletes paid answers that serve nobody any more. What was read out of them stays. */
export const deleteOldAnswers: DueTask = {
  name: 'forget_old_paid_answers',
  isDue: dailyFrom(3),
  async run({ service: { stores } }) {
    // One that couldn't be stored so far is read again, however old it is.
    if (listMaterialisableEntries(stores.dfs).length === 0) pruneExpiredCache(stores.dfs);
    return {};
  },
};
