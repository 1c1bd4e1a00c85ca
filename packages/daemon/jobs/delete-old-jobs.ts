/*
 * Deletes jobs older than 60 days as one of the tasks of a pass over due work.
 */
import { deleteJobs } from '#engine/storage/control/jobs.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from './due-task.ts';
import { dailyFrom } from './schedules.ts';

const DAYS_KEPT = 60;

/**
 * Sets no flag for going on in doubt, since by a wrong clock young jobs could look old enough to
 * delete.
 */
export const deleteOldJobs: DueTask = {
  name: 'forget_old_jobs',
  isDue: dailyFrom(3),
  async run({ service: { stores } }) {
    const before = new Date(Date.now() - DAYS_KEPT * DAY_MS);
    deleteJobs(stores.control, isoUtcNow(before));
    return {};
  },
};
