import { correctSpendAhead } from '#engine/storage/spend/spend-ledger.ts';
import { correctTimesAhead } from '#engine/storage/workspace/correct-times-ahead.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { readSetting, saveSetting } from '../settings/workspace-settings.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { isAnythingAhead } from '../sure-clock.ts';

/**
 * What was stored while the clock was ahead would count as the latest until that time comes: a site would stay down for
 * as long, and be collected in every pass. What Google refuses would be asked for again as often, as if somebody had
 * just signed in. No pass begins before it is sure that the clock is right now.
 */
export const clockSetBack = {
  name: 'clock_set_back',
  isDue: (_lastDone, { stores }) => isAnythingAhead(stores),
  async run({ service: { stores } }) {
    const { workspace, control, dfs } = stores;
    const now = new Date();
    // First the money: should the service end in between, the workspace still tells that this is due.
    correctSpendAhead(dfs, now);
    correctTimesAhead(workspace, isoUtcNow(now), (siteUid) => dayOfSite(getSite(workspace, siteUid), now));
    const connectedAt = readSetting(control, 'google.connected_at');
    if (connectedAt !== null && connectedAt > isoUtcNow(now)) {
      saveSetting(control, 'google.connected_at', isoUtcNow(now));
    }
    return {};
  },
} satisfies DueTask;
