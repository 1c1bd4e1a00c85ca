import { latestReportedGa4Date, listGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { type Ga4OrganicDimension, ga4OrganicBreakdown } from '#engine/storage/workspace/ga4-organic.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type {
  OrganicTraffic,
  OrganicTrafficInput,
  TrafficRanking,
} from '#shared/briefing/organic-traffic.ts';
import { linkedGa4PropertyId } from '#shared/google-properties.ts';
import { periodEnding } from '#shared/history/periods.ts';
import { plural } from '#shared/plain-number.ts';
import { sum } from '#shared/sum.ts';
import { analyticsProperty } from '../../collect/analytics/analytics-property.ts';
import { listSampledDays } from '../../collect/analytics/sampled-days.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { whoseVisits } from '../../sites/whose-figures.ts';

const NOTHING_RANKED: TrafficRanking = { knownDays: 0, truncatedDays: 0, olderDays: 0, rows: [] };

/** Where a site's organic visits came from and landed, over the days that end with the given or the latest known one. */
export function organicTraffic(
  workspace: WorkspaceStore,
  site: SiteRow,
  { days = 28, limit = 5, endDate }: Omit<OrganicTrafficInput, 'siteUid'>,
  today = dayOfSite(site, new Date()),
): OrganicTraffic {
  const siteUid = site.site_uid;
  const property = linkedGa4PropertyId(site.ga4_property_id) ? analyticsProperty(site) : null;
  const dataThrough = property && latestReportedGa4Date(workspace, siteUid, property, today);
  const period = periodEnding(endDate ?? dataThrough ?? today, days);
  const known = (property ? listGa4Daily(workspace, siteUid, { propertyId: property, ...period }) : [])
    .map((day) => day.organic_sessions)
    .filter((sessions) => sessions !== null);
  const sampledDays = property ? listSampledDays(workspace, siteUid, property, period).length : 0;
  const ranked = (dimension: Ga4OrganicDimension): TrafficRanking => {
    if (!property) return NOTHING_RANKED;
    const { startDate, endDate: end } = period;
    return ga4OrganicBreakdown(workspace, siteUid, property, dimension, startDate, end, limit);
  };
  const rankings = { sources: ranked('sessionSource'), landingPages: ranked('landingPage') };
  const state = !property
    ? 'not_linked'
    : known.length === 0
      ? 'unavailable'
      : known.length === days
        ? 'complete'
        : 'partial';
  return {
    siteUid,
    property,
    days,
    ...period,
    dataThrough,
    state,
    knownDays: known.length,
    organicSessions: known.length > 0 ? sum(known) : null,
    ...whoseVisits(workspace, site),
    ...rankings,
    caveats: [
      ...caveats(state, days - known.length, rankings),
      ...(sampledDays > 0
        ? [`Google estimated the visits of ${plural(sampledDays, 'day')} from a sample.`]
        : []),
    ],
  };
}

function caveats(
  state: OrganicTraffic['state'],
  missingDays: number,
  { sources, landingPages }: Pick<OrganicTraffic, 'sources' | 'landingPages'>,
): string[] {
  if (state === 'not_linked') {
    return ['Link a Google Analytics 4 property to see search sources and landing pages.'];
  }
  if (state === 'unavailable') return ['No organic sessions have been collected for these days yet.'];
  const cutDays = Math.max(sources.truncatedDays, landingPages.truncatedDays);
  const olderDays = Math.max(sources.olderDays, landingPages.olderDays);
  return [
    ...(missingDays > 0
      ? [`${plural(missingDays, 'day')} without figures ${missingDays === 1 ? 'is' : 'are'} left out.`]
      : []),
    ...(cutDays > 0
      ? [
          `Google Analytics named only some of the visits on ${plural(cutDays, 'day')}, so the lists leave them out.`,
        ]
      : []),
    ...(olderDays > 0
      ? [`The lists of ${plural(olderDays, 'day')} were collected before that day's total was read again.`]
      : []),
  ];
}
