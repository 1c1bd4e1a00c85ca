import { deleteNetworkProbes } from '#engine/storage/workspace/network-probes.ts';
import { deleteSiteChecks } from '#engine/storage/workspace/site-checks.ts';
import { deleteSiteFetches } from '#engine/storage/workspace/site-fetches.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { dailyFrom } from '../jobs/schedules.ts';

/** The latest fetches are kept in any case. Some sites answer with a whole page where their robots.txt would be. */
const DAYS_KEPT = 8;

export const deleteOldChecks: DueTask = {
  name: 'forget_old_checks',
  isDue: dailyFrom(3),
  async run({ service: { stores } }) {
    const before = isoUtcNow(new Date(Date.now() - DAYS_KEPT * DAY_MS));
    deleteSiteChecks(stores.workspace, before);
    deleteNetworkProbes(stores.workspace, before);
    deleteSiteFetches(stores.workspace, before);
    return {};
  },
};
