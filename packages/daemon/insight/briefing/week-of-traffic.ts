/*
 * Adds up a site's organic visits over seven days and names the leading source and landing page of
 * the same days. The week is settled first, because even the answers without visits carry its
 * dates. Then come the two early ends, for a site that is not linked and for a week without known
 * days.
 */
import { latestReportedGa4Date, listGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { type Ga4OrganicDimension, ga4OrganicBreakdown } from '#engine/storage/workspace/ga4-organic.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { BriefingSite } from '#shared/briefing/daily-briefing.ts';
import { periodEnding } from '#shared/history/periods.ts';
import { sum } from '#shared/sum.ts';
import { analyticsProperty } from '../../collect/analytics/analytics-property.ts';

const DAYS = 7;

/** A site's organic visits over the week of its searches. Without any of these, over the latest week with visits. */
export function weekOfTraffic(
  workspace: WorkspaceStore,
  site: SiteRow,
  searchThrough: string | null,
  today: string,
): BriefingSite['traffic'] {
  const siteUid = site.site_uid;
  const propertyId = analyticsProperty(site);
  const latest = propertyId && latestReportedGa4Date(workspace, siteUid, propertyId, today);
  // The week ends on the last day of searches, else on the latest reported day of visits, else
  // today.
  const { startDate, endDate } = periodEnding(searchThrough ?? latest ?? today, DAYS);
  const nothing = {
    startDate,
    endDate,
    knownDays: 0,
    sessions: null,
    leadingSource: null,
    leadingPage: null,
  };
  if (propertyId === null) return { state: 'not_linked', ...nothing };
  // A null means that the count of a day is not known. Such days are dropped instead of counting
  // as zero.
  const known = listGa4Daily(workspace, siteUid, { propertyId, startDate, endDate })
    .map((day) => day.organic_sessions)
    .filter((sessions) => sessions !== null);
  // The sum of no days would be 0 and read as a week without visitors.
  if (known.length === 0) return { state: 'unavailable', ...nothing };
  const leading = (dimension: Ga4OrganicDimension) =>
    ga4OrganicBreakdown(workspace, siteUid, propertyId, dimension, startDate, endDate, 1).rows[0] ?? null;
  return {
    state: known.length === DAYS ? 'complete' : 'partial',
    startDate,
    endDate,
    knownDays: known.length,
    sessions: sum(known),
    leadingSource: leading('sessionSource'),
    leadingPage: leading('landingPage'),
  };
}
