import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { dayIn } from '#shared/calendar-day.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';

type Zoned = Pick<SiteRow, 'time_zone'> | null;

/** The day that an instant falls on where a site is, or else where this computer is. */
export function dayOfSite(site: Zoned, instant: Date): string {
  return dayIn(timeZoneOf(site), instant);
}

export function timeZoneOf(site: Zoned): string {
  return site?.time_zone ?? workspaceTimeZone();
}
