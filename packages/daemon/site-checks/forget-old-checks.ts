import { forgetNetworkProbes } from '#engine/storage/workspace/network-probes.ts';
import { forgetSiteChecks } from '#engine/storage/workspace/site-checks.ts';
import { forgetSiteFetches } from '#engine/storage/workspace/site-fetches.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { dailyFrom } from '../jobs/schedules.ts';

const CHECKS_KEPT_DAYS = 8;
const FETCHES_KEPT_DAYS = 90;

export const forgetOldChecks: DueTask = {
  name: 'forget_old_checks',
  isDue: dailyFrom(3),
  async run({ service: { stores, clock } }) {
    const daysAgo = (days: number) => isoUtcNow(new Date(clock.now().getTime() - days * 86_400_000));
    forgetSiteChecks(stores.workspace, daysAgo(CHECKS_KEPT_DAYS));
    forgetNetworkProbes(stores.workspace, daysAgo(CHECKS_KEPT_DAYS));
    forgetSiteFetches(stores.workspace, daysAgo(FETCHES_KEPT_DAYS));
    return {};
  },
};
