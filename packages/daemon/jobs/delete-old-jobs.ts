import { deleteJobs } from '#engine/storage/control/jobs.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from './due-task.ts';
import { dailyFrom } from './schedules.ts';

const DAYS_KEPT = 60;

export const deleteOldJobs: DueTask = {
  name: 'forget_old_jobs',
  isDue: dailyFrom(3),
  async run({ service: { stores } }) {
    const before = new Date(Date.now() - DAYS_KEPT * 86_400_000);
    deleteJobs(stores.control, isoUtcNow(before));
    return {};
  },
};
