import { utcDay, utcMonth } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import { all, flag, get } from '../query.ts';
import type { DfsStore } from './dfs-store.ts';

/**
 * What one ledger row counts for in every sum: its charge once that is known, and until then its estimate.
 * Rows that cost nothing count for nothing.
 */
const COUNTED_MICROS = `CASE status
  WHEN 'settled' THEN actual_micros
  WHEN 'reserved' THEN estimated_micros
  WHEN 'ambiguous' THEN estimated_micros
  WHEN 'imported' THEN iif(:includeImported, actual_micros, 0)
  ELSE 0
END`;

interface Sum {
  micros: number;
}

/** What the whole workspace spent on one UTC day, as the daily cap sees it. */
export function todaySpendMicros(
  spend: DfsStore,
  day: string = utcDay(),
  { includeImported = false } = {},
): number {
  return get<Sum>(
    spend.db,
    `SELECT coalesce(sum(${COUNTED_MICROS}), 0) AS micros FROM dfs_spend_ledger WHERE day_utc = :day`,
    { day, includeImported: flag(includeImported) },
  )!.micros;
}

/** What one site spent in one UTC month, as its monthly cap sees it. */
export function siteMonthSpendMicros(
  spend: DfsStore,
  siteUid: string,
  month: string = utcMonth(),
  { includeImported = true } = {},
): number {
  return get<Sum>(
    spend.db,
    `SELECT coalesce(sum(${COUNTED_MICROS}), 0) AS micros FROM dfs_spend_ledger
     WHERE site_uid = :siteUid AND month_utc = :month`,
    { siteUid, month, includeImported: flag(includeImported) },
  )!.micros;
}

/**
 * What counts against the daily cap now. By a clock that has jumped another day seems to have begun, and with it the cap.
 * Until it is known to be right, what was spent on the last day that is sure counts as well.
 */
export function spentUnderDailyCap(spend: DfsStore, now = new Date()): number {
  const days = new Set([now, spend.nowFn()].map((time) => utcDay(time)));
  return sumOf([...days], (day) => todaySpendMicros(spend, day));
}

/** The same for a site's monthly cap. */
export function spentUnderSiteCap(spend: DfsStore, siteUid: string, now = new Date()): number {
  const months = new Set([now, spend.nowFn()].map((time) => utcMonth(time)));
  return sumOf([...months], (month) => siteMonthSpendMicros(spend, siteUid, month));
}

/** The sums of one UTC month for every site that spent anything. */
export function monthSpendBySite(spend: DfsStore, month: string): Map<string, number> {
  const rows = all<Sum & { site_uid: string }>(
    spend.db,
    `SELECT site_uid, sum(${COUNTED_MICROS}) AS micros FROM dfs_spend_ledger
     WHERE month_utc = :month AND site_uid IS NOT NULL GROUP BY site_uid`,
    { month, includeImported: 1 },
  );
  return new Map(rows.map(({ site_uid, micros }) => [site_uid, micros]));
}

/** What was spent in one UTC month in all, with and without a site. */
export function monthSpendMicros(spend: DfsStore, month: string): number {
  return get<Sum>(
    spend.db,
    `SELECT coalesce(sum(${COUNTED_MICROS}), 0) AS micros FROM dfs_spend_ledger WHERE month_utc = :month`,
    { month, includeImported: 1 },
  )!.micros;
}
