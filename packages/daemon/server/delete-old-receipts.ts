import { pruneOldOperationReceipts } from '#engine/storage/workspace/operation-receipts.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { dailyFrom } from '../jobs/schedules.ts';

export const deleteOldReceipts: DueTask = {
  name: 'forget_old_receipts',
  isDue: dailyFrom(3),
  async run({ service: { stores } }) {
    pruneOldOperationReceipts(stores.workspace);
    return {};
  },
};
