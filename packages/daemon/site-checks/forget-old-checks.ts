import { forgetNetworkProbes } from '#engine/storage/workspace/network-probes.ts';
import { forgetSiteChecks } from '#engine/storage/workspace/site-checks.ts';
import { forgetSiteFetches } from '#engine/storage/workspace/site-fetches.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { dailyFrom } from '../jobs/schedules.ts';

/** Of fetches the latest are kept in any case. Some sites answer with a whole page where their robots.txt would be. */
const DAYS_KEPT = 8;

export const forgetOldChecks: DueTask = {
  name: 'forget_old_checks',
  isDue: dailyFrom(3),
  async run({ service: { stores } }) {
    const before = isoUtcNow(new Date(Date.now() - DAYS_KEPT * 86_400_000));
    forgetSiteChecks(stores.workspace, before);
    forgetNetworkProbes(stores.workspace, before);
    forgetSiteFetches(stores.workspace, before);
    return {};
  },
};
