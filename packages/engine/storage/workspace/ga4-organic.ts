import { sumOf } from '#shared/sum.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What a day's organic sessions are broken down by. */
export type Ga4OrganicDimension = 'sessionSource' | 'landingPage';

export interface Ga4OrganicItem {
  /** A session source or landing page. */
  key: string;
  sessions: number;
  engagedSessions: number;
}

export interface Ga4OrganicDayInput {
  date: string;
  /** Whether GA4 gave only part of the day's items. */
  truncated: boolean;
  rows: readonly Ga4OrganicItem[];
}

export interface Ga4OrganicBreakdown {
  knownDays: number;
  truncatedDays: number;
  /** Known days that were collected again since, with the same total. */
  olderDays: number;
  rows: Ga4OrganicItem[];
}

/** A breakdown counts only while it adds up to what its day is now known to total. */
const USABLE_DAYS = `usable_days AS (
  SELECT organic.*, organic.collected_at <> daily.collected_at AS is_older
  FROM ga4_organic_days AS organic JOIN ga4_daily AS daily USING (site_uid, property_id, date)
  WHERE organic.site_uid = :siteUid AND organic.property_id = :propertyId AND organic.dimension = :dimension
    AND organic.date BETWEEN :start AND :end
    AND daily.reported = 1 AND daily.organic_sessions = organic.organic_sessions
)`;

/** The latest broken-down day, from which the next breakdowns are read. */
export function latestGa4OrganicDate(
  workspace: WorkspaceStore,
  siteUid: string,
  propertyId: string,
  dimension: Ga4OrganicDimension,
): string | null {
  const latest = get<{ date: string | null }>(
    workspace.db,
    `SELECT max(date) AS date FROM ga4_organic_days
     WHERE site_uid = :siteUid AND property_id = :propertyId AND dimension = :dimension`,
    { siteUid, propertyId, dimension },
  );
  return latest!.date;
}

/** Replaces one dimension's breakdowns of the given days. A day that GA4 has not reported keeps none. */
export function replaceGa4Organic(
  workspace: WorkspaceStore,
  siteUid: string,
  propertyId: string,
  dimension: Ga4OrganicDimension,
  days: readonly Ga4OrganicDayInput[],
): void {
  if (days.length === 0) return;
  writeTx(workspace.db, () => {
    for (const day of days) replaceDay(workspace, { siteUid, propertyId, dimension, date: day.date }, day);
  });
}

/** Where organic sessions came from, or landed, over some days: the busiest items first. */
export function ga4OrganicBreakdown(
  workspace: WorkspaceStore,
  siteUid: string,
  propertyId: string,
  dimension: Ga4OrganicDimension,
  start: string,
  end: string,
  limit: number,
): Ga4OrganicBreakdown {
  const range = { siteUid, propertyId, dimension, start, end };
  const days = get<Omit<Ga4OrganicBreakdown, 'rows'>>(
    workspace.db,
    `WITH ${USABLE_DAYS}
     SELECT count(*) FILTER (WHERE truncated = 0) AS knownDays,
       count(*) FILTER (WHERE truncated = 1) AS truncatedDays,
       count(*) FILTER (WHERE truncated = 0 AND is_older) AS olderDays
     FROM usable_days`,
    range,
  );
  const rows = all<Ga4OrganicItem>(
    workspace.db,
    `WITH ${USABLE_DAYS}
     SELECT item AS key, sum(items.sessions) AS sessions, sum(items.engaged_sessions) AS engagedSessions
     FROM usable_days JOIN ga4_organic_items AS items USING (site_uid, property_id, dimension, date)
     GROUP BY item ORDER BY sum(items.sessions) DESC, item LIMIT :limit`,
    { ...range, limit },
  );
  return { ...days!, rows };
}

/** How many organic sessions were engaged, by date. A day whose sources aren't all known has no figure. */
export function ga4EngagedOrganic(
  workspace: WorkspaceStore,
  siteUid: string,
  propertyId: string,
  start: string,
  end: string,
): Map<string, number> {
  const days = all<{ date: string; engaged: number }>(
    workspace.db,
    `WITH ${USABLE_DAYS}
     SELECT date, coalesce(sum(engaged_sessions), 0) AS engaged
     FROM usable_days LEFT JOIN ga4_organic_items USING (site_uid, property_id, dimension, date)
     WHERE truncated = 0 GROUP BY date`,
    { siteUid, propertyId, dimension: 'sessionSource' satisfies Ga4OrganicDimension, start, end },
  );
  return new Map(days.map(({ date, engaged }) => [date, engaged]));
}

function replaceDay(
  { db }: WorkspaceStore,
  key: { siteUid: string; propertyId: string; dimension: Ga4OrganicDimension; date: string },
  { truncated, rows }: Ga4OrganicDayInput,
): void {
  run(
    db,
    `DELETE FROM ga4_organic_days
     WHERE site_uid = :siteUid AND property_id = :propertyId AND dimension = :dimension AND date = :date`,
    key,
  );
  const total = sumOf(rows, (row) => row.sessions);
  const stored = get<{ truncated: 0 | 1 }>(
    db,
    `INSERT INTO ga4_organic_days (site_uid, property_id, dimension, date, truncated, organic_sessions, collected_at)
     SELECT site_uid, property_id, :dimension, date, :truncated OR organic_sessions <> :total, organic_sessions,
       collected_at
     FROM ga4_daily
     WHERE site_uid = :siteUid AND property_id = :propertyId AND date = :date
       AND reported = 1 AND organic_sessions IS NOT NULL
     RETURNING truncated`,
    { ...key, truncated: truncated ? 1 : 0, total },
  );
  if (stored?.truncated !== 0) return;
  for (const { key: item, sessions, engagedSessions } of rows) {
    run(
      db,
      `INSERT INTO ga4_organic_items (site_uid, property_id, dimension, date, item, sessions, engaged_sessions)
       VALUES (:siteUid, :propertyId, :dimension, :date, :item, :sessions, :engagedSessions)`,
      { ...key, item, sessions, engagedSessions },
    );
  }
}
