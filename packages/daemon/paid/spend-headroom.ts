/*
 * Joins the stored spend caps with a summary of what was spent, under the names that the daemon's
 * answer uses. The daily cap goes into the summary, which returns the day's headroom, so the cap
 * and the headroom shown rest on one read of the settings.
 */
import { spendSummary } from '#engine/storage/spend/spend-summary.ts';
import type { SpendHeadroom } from '#shared/daemon-registry/outputs/spend.ts';
import type { Stored } from '../service-context.ts';
import { readSetting } from '../settings/workspace-settings.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';

/** The owner's spend caps and what is left under them. */
export function spendHeadroom({ stores }: Stored): SpendHeadroom {
  const caps = readSetting(stores.control, 'spend.caps');
  const spent = spendSummary(stores.dfs, caps.dailyCapMicros);
  return {
    ...caps,
    dayUtc: spent.day_utc,
    monthUtc: spent.month_utc,
    localTz: workspaceTimeZone(),
    dailySpentMicros: spent.today_micros,
    dailyRemainingMicros: spent.daily_headroom_micros,
    mtdTotalMicros: spent.month_total_micros,
    pendingReceiptsCount: spent.pending_tasks,
    ambiguousTasksCount: spent.ambiguous_tasks,
  };
}
