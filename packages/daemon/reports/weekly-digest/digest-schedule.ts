/*
 * Tells how a site's weekly report stands, and turns it on or off. The saved state holds the first
 * Monday, the last report made and a pending retry; the answer is worked out from these and the
 * present time at each call. Changing the schedule ends by reading it again, so both ways give the
 * same kind of answer.
 */
import { weeklyDigestPath } from '#engine/reports/weekly-digest-path.ts';
import type { WeeklyDigestState } from '#engine/reports/weekly-digest-state.ts';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import {
  getWeeklyDigestState,
  NO_DIGESTS,
  saveWeeklyDigestState,
} from '#engine/storage/workspace/weekly-digests.ts';
import type { WeeklyDigest } from '#shared/briefing/weekly-digest.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { requireSite } from '../../sites/require-site.ts';
import { reportBranding } from '../report-branding.ts';
import { momentOf, nextMonday, owedMonday } from './mondays.ts';

type Stores = Pick<WorkspaceManager, 'workspace' | 'layout'>;

/** When a site's weekly report is due, and how the last one went. */
export function digestSchedule({ workspace, layout }: Stores, siteUid: string): WeeklyDigest {
  requireSite(workspace, { siteUid });
  // Null means that the saved state could not be read. The site is then shown as off, with a
  // message that says so.
  const saved = getWeeklyDigestState(workspace, siteUid);
  const state = saved ?? NO_DIGESTS;
  const now = new Date();
  const { firstMonday, last } = state;
  const owed = owedMonday(state, now);
  // A retry counts for the Monday it was noted for. Once a later one is owed, the old delay no
  // longer holds anything back.
  const retry = owed !== null && state.retry?.monday === owed ? state.retry : null;
  // An owed Monday comes first, though its moment has passed. Otherwise it is the coming one, or
  // firstMonday if that lies further ahead.
  const next = owed ?? (firstMonday && firstMonday > nextMonday(now) ? firstMonday : nextMonday(now));
  return {
    siteUid,
    enabled: firstMonday !== null,
    status:
      firstMonday === null ? 'off' : (retry?.reason ?? (isOfThisSchedule(state) ? 'ready' : 'scheduled')),
    nextDue: firstMonday === null ? null : (retry?.after ?? isoUtcNow(momentOf(next))),
    lastGenerated: last?.generated ?? null,
    endDate: last?.end ?? null,
    message: saved
      ? retry && messageOf(retry.reason, reportBranding(workspace, siteUid).needsRepair)
      : 'The saved schedule is damaged, so no reports are made. Turn it on again to mend it.',
    canReveal: last !== null && weeklyDigestPath(layout.reportsDir, siteUid, last.end) !== null,
  };
}

export function setDigestSchedule(stores: Stores, siteUid: string, enabled: boolean): WeeklyDigest {
  const { workspace } = stores;
  requireSite(workspace, { siteUid });
  const state = getWeeklyDigestState(workspace, siteUid) ?? NO_DIGESTS;
  // Turning on what is on already changes nothing, so the first Monday and a pending retry stay.
  // The last report is kept through every change.
  if (enabled !== (state.firstMonday !== null)) {
    // Turned on on Tuesday 2026-12-08, the first report is that of the 14th, not of the Monday
    // just gone.
    const firstMonday = enabled ? nextMonday(new Date()) : null;
    saveWeeklyDigestState(workspace, siteUid, { ...state, firstMonday, retry: null });
  }
  return digestSchedule(stores, siteUid);
}

/** One from before the reports were last turned on says nothing about how they go now. */
function isOfThisSchedule({ firstMonday, last }: WeeklyDigestState): boolean {
  // With a last report of 2026-12-14 and a schedule turned on again on the 16th, firstMonday is
  // the 21st and the status is scheduled, not ready.
  return firstMonday !== null && last !== null && last.monday >= firstMonday;
}

function messageOf(reason: 'waiting' | 'failed', needsRepair: boolean | undefined): string {
  if (reason === 'waiting') {
    return "Google's figures for the week aren't complete. If they stay away, the site's health says why.";
  }
  return needsRepair
    ? 'The saved branding is invalid. Replace it, and the report is made at the next attempt.'
    : "The report could not be made or saved. Check that the disk has room; the service's log says why.";
}
