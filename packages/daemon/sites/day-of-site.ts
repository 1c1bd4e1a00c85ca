import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { dayIn } from '#shared/calendar-day.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';

/** The day that an instant falls on where a site is. */
export function dayOfSite({ time_zone }: Pick<SiteRow, 'time_zone'>, instant: Date): string {
  return dayIn(time_zone ?? workspaceTimeZone(), instant);
}
