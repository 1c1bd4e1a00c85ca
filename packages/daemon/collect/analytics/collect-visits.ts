import {
  type Ga4DayInput,
  type Ga4DayRow,
  type GbpSessionsStatus,
  latestGa4Date,
  listGa4Daily,
  upsertGa4Daily,
} from '#engine/storage/workspace/ga4-daily.ts';
import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays, datesBetween, dayIn } from '#shared/calendar-day.ts';
import { isoUtcNow, utcDay } from '#shared/stored-time.ts';
import type { AnalyticsFilter } from '../../sources/google/analytics-report.ts';
import type { CollectHelpers } from '../collector.ts';
import { lastDayWithVisits } from './last-visits.ts';
import { listSampledDays, saveSampledDays } from './sampled-days.ts';
import { type ByDay, PROCESSING_DAYS, readByDay } from './sessions-by-day.ts';
import {
  FROM_AI_ASSISTANTS,
  FROM_AI_CHANNEL,
  FROM_AI_SOURCE,
  FROM_ORGANIC_SEARCH,
  oneOf,
} from './sessions-filters.ts';
import { oldestOpenGap, settleGaps } from './settled-gaps.ts';

/** Sessions change for two days, but key events are still credited to them for up to twelve. */
export const CHANGING_DAYS = 12;
/**
 * Google Analytics sometimes shows only some of the visits for a day or two. By the time it shows all again, the oldest
 * days aren't read any more, so a day keeps its figures where so few of its sessions are left.
 */
const LEAST_LEFT = 0.75;
/** As far back as there can be searches to set beside them. */
const FIRST_DAYS = 486;

/** These mean the same whenever they were read, whatever the owner has changed since. */
type KnownCount =
  | 'organic_sessions'
  | 'ai_assistant_sessions'
  | 'ai_assistant_channel_sessions'
  | 'ai_assistant_source_sessions';

/** Reads the days since last time, and again those that may have changed. Answers the last one with visits. */
export async function collectVisits(
  site: SiteRow,
  property: string,
  { service, signal, runId }: CollectHelpers,
): Promise<{ last: string; isSampled: boolean } | null> {
  const { workspace } = service.stores;
  const siteUid = site.site_uid;
  const now = new Date();
  const latest = latestGa4Date(workspace, siteUid, property);
  const changingFrom = addDays(latest ?? utcDay(now), latest ? -CHANGING_DAYS : -FIRST_DAYS);
  const startDate = earliest(changingFrom, oldestOpenGap(workspace, siteUid, property));
  const read = (metrics: string[], filter?: AnalyticsFilter) =>
    readByDay(service, { property, startDate }, metrics, filter, signal);

  const all = await read(['sessions', 'engagedSessions']);
  const reported = [...all.days.keys()].toSorted();
  const lastReported = reported.at(-1) ?? '';
  const stored = listGa4Daily(workspace, siteUid, { propertyId: property, startDate });
  // Whatever was before a property's first visit isn't a gap.
  const [first] = [...stored.map(({ date }) => date), ...reported].toSorted();
  if (first === undefined) return null;
  const keyEvents = await read(['keyEvents'], enquiryEvents(site));
  const organic = await read(['sessions'], FROM_ORGANIC_SEARCH);
  const fromAi = await read(['sessions'], FROM_AI_ASSISTANTS);
  const fromAiChannel = await read(['sessions'], FROM_AI_CHANNEL);
  const fromAiSource = await read(['sessions'], FROM_AI_SOURCE);
  const campaigns = profileCampaigns(workspace, siteUid);
  const tagged =
    campaigns.length > 0 ? await read(['sessions'], oneOf('sessionCampaignName', campaigns)) : null;

  const had = new Map(stored.filter((day) => day.reported === 1).map((day) => [day.date, day.sessions ?? 0]));
  for (const date of listSampledDays(workspace, siteUid, property, { startDate, endDate: utcDay(now) })) {
    // Google had only estimated them.
    if (had.has(date)) had.set(date, 0);
  }
  // Older days are read for the gaps among them alone: what is known of the others could now be withheld, or estimated.
  const isNews = (date: string) =>
    !had.has(date) || (date >= changingFrom && (all.days.get(date)?.[0] ?? 0) >= LEAST_LEFT * had.get(date)!);
  const storedOn = new Map(stored.map((day) => [day.date, day]));
  // What Google showed of a day and now withholds was no less for that. What it had only estimated isn't kept.
  const count = (report: ByDay, date: string, known: KnownCount): number | null =>
    report.countOn(date) ??
    (had.get(date) ? Math.min(storedOn.get(date)![known] ?? 0, all.days.get(date)?.[0] ?? 0) || null : null);
  const lastCounted = addDays(dayIn(all.timeZone, now), -1 - PROCESSING_DAYS);
  const gbpUtmCampaign = campaigns.join(', ') || null;
  upsertGa4Daily(workspace, {
    siteUid,
    propertyId: property,
    runId,
    collectedAt: isoUtcNow(now),
    gbpUtmCampaign,
    gbpSessionsStatus: tagged ? taggingStatus(tagged, gbpUtmCampaign, stored) : 'not_configured',
    rows: datesBetween(first, lastCounted).flatMap((date): Ga4DayInput[] => {
      const figures = all.days.get(date);
      if (!figures && had.has(date)) return [];
      // Google names no row for a day without visits. Until a later day has some, they may still be to come.
      const isKnown = figures !== undefined || (!all.isThresholded && date < lastReported);
      if (!isKnown) return [{ date, reported: false }];
      if (!isNews(date)) return [];
      const [sessions = 0, engagedSessions = 0] = figures ?? [];
      return [
        {
          date,
          reported: true,
          sessions,
          engagedSessions,
          keyEventsRaw: keyEvents.countOn(date),
          organicSessions: count(organic, date, 'organic_sessions'),
          aiAssistantSessions: count(fromAi, date, 'ai_assistant_sessions'),
          aiAssistantChannelSessions: count(fromAiChannel, date, 'ai_assistant_channel_sessions'),
          aiAssistantSourceSessions: count(fromAiSource, date, 'ai_assistant_source_sessions'),
          gbpSessions: tagged?.countOn(date) ?? null,
        },
      ];
    }),
  });
  settleGaps(workspace, siteUid, property, startDate, lastReported);
  const reports = [all, keyEvents, organic, fromAi, fromAiChannel, fromAiSource, tagged];
  const isSampled = reports.some((report) => report?.isSampled);
  saveSampledDays(workspace, siteUid, property, reported.filter(isNews), isSampled);
  const last = lastDayWithVisits(workspace, siteUid, property);
  return last === null ? null : { last, isSampled };
}

function earliest(date: string, other: string | null): string {
  return other !== null && other < date ? other : date;
}

/** Those that count as enquiries, or all where the owner has named none. */
function enquiryEvents({ key_events_json }: SiteRow): AnalyticsFilter | undefined {
  const names = (JSON.parse(key_events_json) as unknown[]).filter((name) => typeof name === 'string');
  return names.length > 0 ? oneOf('eventName', names) : undefined;
}

/** How the links in the site's Business Profiles are tagged. */
function profileCampaigns(workspace: WorkspaceStore, siteUid: string): string[] {
  const campaigns = listSiteLocations(workspace, siteUid, true).map((place) =>
    place.gbp_utm_campaign?.trim(),
  );
  return [...new Set(campaigns.filter((campaign) => campaign))] as string[];
}

/** Until a tagged link has brought somebody, nobody knows whether there is one. */
function taggingStatus(tagged: ByDay, campaign: string | null, stored: Ga4DayRow[]): GbpSessionsStatus {
  const wasMeasured = stored.some(
    (day) => day.gbp_sessions_status === 'measured' && day.gbp_utm_campaign === campaign,
  );
  return tagged.days.size > 0 || wasMeasured ? 'measured' : 'no_tagged_traffic';
}
