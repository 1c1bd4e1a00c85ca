import { CLOCK_SLACK_MS, correctNotedTime } from '#engine/storage/control/noted-time.ts';
import { correctSpendAhead } from '#engine/storage/spend/spend-ledger.ts';
import { correctTimesAhead, hasTimesAhead } from '#engine/storage/workspace/correct-times-ahead.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { dayIn } from '#shared/calendar-day.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Stored } from './service-context.ts';
import { readSetting, saveSetting } from './settings/workspace-settings.ts';
import { workspaceTimeZone } from './settings/workspace-time-zone.ts';

/** Whether something was stored at a time that is still to come. */
export function isAnythingAhead({ stores: { control, workspace } }: Stored, now = new Date()): boolean {
  const soon = isoUtcNow(new Date(now.getTime() + CLOCK_SLACK_MS));
  return hasTimesAhead(workspace, soon) || (readSetting(control, 'google.connected_at') ?? '') > soon;
}

/**
 * What was stored while the clock was ahead would count as the latest until that time comes: a site would stay down for
 * as long, and be collected in every pass. What Google refuses would be asked for again as often, as if somebody had
 * just signed in. So it counts as stored now, which is to be a time that is known to be right.
 */
export function correctWhatIsAhead({ stores }: Stored, now: Date): void {
  const { workspace, control, dfs } = stores;
  correctNotedTime(control, now);
  correctSpendAhead(dfs, now);
  if (!isAnythingAhead({ stores }, now)) return;
  const todayOf = (siteUid: string) =>
    dayIn(getSite(workspace, siteUid)?.time_zone ?? workspaceTimeZone(), now);
  correctTimesAhead(workspace, isoUtcNow(now), todayOf);
  const connectedAt = readSetting(control, 'google.connected_at');
  if (connectedAt !== null && connectedAt > isoUtcNow(now)) {
    saveSetting(control, 'google.connected_at', isoUtcNow(now));
  }
}
