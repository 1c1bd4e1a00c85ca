/*
 * Stores and reads a property's daily traffic in `ga4_daily`, one row for each site, property and
 * date. A write takes a batch of days in one transaction and overwrites rows that exist, with
 * counts cleared for days marked as not reported. The readers list a span of days or find the
 * latest one, with or without the demand that its organic sessions be known. Dates are compared as
 * text, so they have to be in the form YYYY-MM-DD.
 */
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, get, run } from '../query.ts';
import { wholeAmountOrNull } from '../whole-amount.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/**
 * Only `measured` lets a Business Profile count be stored; with the other two `gbp_sessions` is
 * null.
 */
export type GbpSessionsStatus = 'not_configured' | 'no_tagged_traffic' | 'measured';

/** A property's traffic on one day of its own time zone. A day that GA4 did not report has no counts at all. */
export interface Ga4DayRow {
  site_uid: string;
  /** "properties/" and digits. */
  property_id: string;
  date: string;
  /**
   * With 0 the counts below are null, which differs from a reported day with counts of 0.
   */
  reported: 0 | 1;
  sessions: number | null;
  engaged_sessions: number | null;
  key_events_raw: number | null;
  organic_sessions: number | null;
  ai_assistant_sessions: number | null;
  ai_assistant_channel_sessions: number | null;
  ai_assistant_source_sessions: number | null;
  /** Sessions tagged as coming from the Business Profile, where they are measured. */
  gbp_sessions: number | null;
  gbp_sessions_status: GbpSessionsStatus;
  gbp_utm_campaign: string | null;
  /**
   * The last run that was named when the day was stored; a later write without a run doesn't clear
   * it.
   */
  run_id: number | null;
  collected_at: string;
}

/**
 * `reported` tells the two forms apart, so a day without a report can't carry counts unless a cast
 * forces it.
 */
export type Ga4DayInput =
  | { date: string; reported: false }
  | {
      date: string;
      reported: true;
      sessions: number;
      engagedSessions: number;
      /** Null, as those below, where GA4 may have withheld the figure. */
      keyEventsRaw: number | null;
      organicSessions: number | null;
      aiAssistantSessions: number | null;
      aiAssistantChannelSessions: number | null;
      aiAssistantSourceSessions: number | null;
      gbpSessions: number | null;
    };

/**
 * Status, campaign, run and collection time apply to the whole batch. Days that differ in any of
 * these need separate calls.
 */
export interface Ga4DailyInput
  extends Optional<{
    gbpUtmCampaign: string | null;
    /** Left out, a day stored again stays with the run it has. */
    runId: number | null;
    /**
     * The current time when left out, taken once so that all days of the batch share it.
     */
    collectedAt: string;
  }> {
  siteUid: string;
  propertyId: string;
  gbpSessionsStatus: GbpSessionsStatus;
  rows: readonly Ga4DayInput[];
}

/**
 * Both ends are included, and either may be left out to leave that side open.
 */
export type DateRange = Optional<{ startDate: string; endDate: string }>;

/** Stores days, each over the one it had before; their organic breakdowns stay. Answers how many. */
export function upsertGa4Daily(workspace: WorkspaceStore, input: Ga4DailyInput): number {
  // An empty batch returns before any transaction is opened.
  if (input.rows.length === 0) return 0;
  const collectedAt = input.collectedAt ?? isoUtcNow();
  return writeTx(workspace.db, () => {
    for (const day of input.rows) {
      // Taking counts only from a reported day clears the earlier ones when a day is stored again
      // as unreported: `counts?.` gives undefined, which ends up as null in the row.
      const counts = day.reported ? day : null;
      run(
        workspace.db,
        `INSERT INTO ga4_daily (site_uid, property_id, date, reported, sessions, engaged_sessions,
           key_events_raw, organic_sessions, ai_assistant_sessions, ai_assistant_channel_sessions,
           ai_assistant_source_sessions, gbp_sessions, gbp_sessions_status, gbp_utm_campaign, run_id,
           collected_at)
         VALUES (:siteUid, :propertyId, :date, :reported, :sessions, :engagedSessions,
           :keyEventsRaw, :organicSessions, :aiAssistantSessions, :aiAssistantChannelSessions,
           :aiAssistantSourceSessions, :gbpSessions, :gbpSessionsStatus, :gbpUtmCampaign, :runId,
           :collectedAt)
         ON CONFLICT (site_uid, property_id, date) DO UPDATE SET
           reported = excluded.reported, sessions = excluded.sessions,
           engaged_sessions = excluded.engaged_sessions, key_events_raw = excluded.key_events_raw,
           organic_sessions = excluded.organic_sessions,
           ai_assistant_sessions = excluded.ai_assistant_sessions,
           ai_assistant_channel_sessions = excluded.ai_assistant_channel_sessions,
           ai_assistant_source_sessions = excluded.ai_assistant_source_sessions,
           gbp_sessions = excluded.gbp_sessions, gbp_sessions_status = excluded.gbp_sessions_status,
           gbp_utm_campaign = excluded.gbp_utm_campaign, run_id = ifnull(excluded.run_id, run_id),
           collected_at = excluded.collected_at`,
        {
          siteUid: input.siteUid,
          propertyId: input.propertyId,
          date: day.date,
          reported: day.reported ? 1 : 0,
          sessions: wholeAmountOrNull(counts?.sessions),
          engagedSessions: wholeAmountOrNull(counts?.engagedSessions),
          keyEventsRaw: wholeAmountOrNull(counts?.keyEventsRaw),
          organicSessions: wholeAmountOrNull(counts?.organicSessions),
          aiAssistantSessions: wholeAmountOrNull(counts?.aiAssistantSessions),
          aiAssistantChannelSessions: wholeAmountOrNull(counts?.aiAssistantChannelSessions),
          aiAssistantSourceSessions: wholeAmountOrNull(counts?.aiAssistantSourceSessions),
          gbpSessions: input.gbpSessionsStatus === 'measured' ? wholeAmountOrNull(counts?.gbpSessions) : null,
          gbpSessionsStatus: input.gbpSessionsStatus,
          gbpUtmCampaign: input.gbpUtmCampaign ?? null,
          runId: input.runId ?? null,
          collectedAt,
        },
      );
    }
    // Counts the rows passed in, not the rows in the table: a date given twice counts twice,
    // though the later one overwrites the earlier.
    return input.rows.length;
  });
}

/** A property's stored days, oldest first. */
export function listGa4Daily(
  workspace: WorkspaceStore,
  siteUid: string,
  { propertyId, startDate, endDate }: DateRange & { propertyId: string },
): Ga4DayRow[] {
  // `||` turns an empty bound into null as well, and a null bound switches its condition off in
  // the SQL.
  return all(
    workspace.db,
    `SELECT * FROM ga4_daily
     WHERE site_uid = :siteUid AND property_id = :propertyId
       AND (:startDate IS NULL OR date >= :startDate)
       AND (:endDate IS NULL OR date <= :endDate)
     ORDER BY date`,
    { siteUid, propertyId, startDate: startDate || null, endDate: endDate || null },
  );
}

/** The latest stored day, whether GA4 reported it or not. */
export function latestGa4Date(workspace: WorkspaceStore, siteUid: string, propertyId: string): string | null {
  // `max` without a GROUP BY gives one row even when no day matches. The row is therefore there to
  // read, and its date is null for a property without stored days.
  const latest = get<{ date: string | null }>(
    workspace.db,
    'SELECT max(date) AS date FROM ga4_daily WHERE site_uid = :siteUid AND property_id = :propertyId',
    { siteUid, propertyId },
  );
  return latest!.date;
}

/** The latest day up to `through` whose organic sessions are known. */
export function latestReportedGa4Date(
  workspace: WorkspaceStore,
  siteUid: string,
  propertyId: string,
  through: string,
): string | null {
  // Days that are unreported, or reported with organic sessions withheld, are passed over. If the
  // 1st has a figure and the 2nd is unreported, asking through the 31st gives the 1st.
  const latest = get<{ date: string | null }>(
    workspace.db,
    `SELECT max(date) AS date FROM ga4_daily
     WHERE site_uid = :siteUid AND property_id = :propertyId AND date <= :through
       AND reported = 1 AND organic_sessions IS NOT NULL`,
    { siteUid, propertyId, through },
  );
  return latest!.date;
}
