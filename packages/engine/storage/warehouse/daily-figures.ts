/*
 * Reads a site's stored Search Console figures day by day: totals, totals set against the rows
 * listed for them, query segments and pages. The functions share one path: `readSourceId` settles
 * which source to read, null ends in an empty list, and otherwise a single SELECT bound to site
 * and source returns the rows. Keeping to one source matters because two sources of a site can
 * hold the same day, which would then count twice. Nothing is written or added up here; sums and
 * differences come ready from the database.
 */
import type { QuerySegment } from '#gsc-segments/query-classifier.ts';
import type { Optional } from '#shared/optional.ts';
import { all } from '../query.ts';
import { type DayBounds, dayRange } from './day-range.ts';
import type { GscStore } from './gsc-store.ts';
import { assertIsoDate, type MetricRow } from './partition-rules.ts';
import { readSourceId } from './sources.ts';

type Source = Optional<{ sourceId: number }>;
type Scope = Optional<{ filterScope: string }>;
type Day = { site_uid: string; source_id: number; date: string; filter_scope: string };

export type DailySiteTotal = Day & MetricRow & { anchor_kind: 'property' | 'page'; fetched_at: string };

/** A day's total beside the rows listed for it. What was not collected is null; what was, but is empty, is 0. */
export type DailyReconciliation = Day & {
  /**
   * Not nullable, because a day gets a row through its property total; one with a page total alone
   * is left out.
   */
  property_clicks: number;
  property_impressions: number;
  property_position: number;
  fetched_at: string;
  page_anchor_clicks: number | null;
  page_anchor_impressions: number | null;
  page_anchor_position: number | null;
  attributed_query_clicks: number | null;
  attributed_query_impressions: number | null;
  attributed_query_count: number | null;
  queries_truncated: 0 | 1 | null;
  /**
   * The property total less what the listed queries add up to: 10 clicks with 7 listed leave 3. If
   * queries were collected but none listed, it is the full 10.
   */
  unattributed_clicks: number | null;
  unattributed_impressions: number | null;
  /**
   * Comes from the unfiltered pages even where the row's own scope is a country, so it can't be
   * compared with `property_clicks` there. It can also exceed `page_anchor_clicks`.
   */
  unfiltered_page_clicks: number | null;
  unfiltered_page_impressions: number | null;
  unfiltered_page_count: number | null;
};

export type DailySegment = Day & {
  ruleset_hash: string;
  primary_segment: QuerySegment;
  is_brand: 0 | 1;
  clicks: number;
  impressions: number;
  query_count: number;
  /** Null without impressions to weigh by. */
  weighted_position: number | null;
};

export type DailyPageRow = MetricRow & { date: string; page: string };

export function getDailySiteTotals(
  store: GscStore,
  siteUid: string,
  options: Source & DayBounds & Scope & Optional<{ anchorKind: 'property' | 'page' }> = {},
): DailySiteTotal[] {
  const sourceId = readSourceId(store, siteUid, options.sourceId);
  if (sourceId === null) return [];
  // `|| null` turns a filter that is left out or empty into NULL, which switches its condition
  // off. Without a scope, a day's rows of several scopes come back together, so pick one before
  // adding them up.
  return all(
    store.db,
    `SELECT * FROM gsc_daily_site
     WHERE site_uid = :siteUid AND source_id = :sourceId AND date BETWEEN :startDate AND :endDate
       AND (:filterScope IS NULL OR filter_scope = :filterScope)
       AND (:anchorKind IS NULL OR anchor_kind = :anchorKind)
     ORDER BY date, anchor_kind`,
    {
      siteUid,
      sourceId,
      ...dayRange(options),
      filterScope: options.filterScope || null,
      anchorKind: options.anchorKind || null,
    },
  );
}

/** The service reads `getPropertyDays` and `getQueryDays`, which leave out days that aren't final. */
export function getDailyReconciliation(
  store: GscStore,
  siteUid: string,
  options: { startDate: string; endDate: string } & Source & Scope,
): DailyReconciliation[] {
  const { startDate, endDate } = options;
  // Checked before the source is looked up, so a malformed date throws even for a site without
  // one. Dates compare as text, where "today" sorts after any digit and would silently leave the
  // range open.
  assertIsoDate(startDate);
  assertIsoDate(endDate);
  const sourceId = readSourceId(store, siteUid, options.sourceId);
  if (sourceId === null) return [];
  return all(
    store.db,
    `SELECT * FROM v_gsc_reconciliation
     WHERE site_uid = :siteUid AND source_id = :sourceId AND date BETWEEN :startDate AND :endDate
       AND (:filterScope IS NULL OR filter_scope = :filterScope)
     ORDER BY date, filter_scope`,
    { siteUid, sourceId, startDate, endDate, filterScope: options.filterScope || null },
  );
}

/** The service reads `getSegmentFigures`, which leaves out days that aren't final. */
export function getDailySegments(
  store: GscStore,
  siteUid: string,
  rulesetHash: string,
  options: Source & DayBounds & Scope = {},
): DailySegment[] {
  const sourceId = readSourceId(store, siteUid, options.sourceId);
  if (sourceId === null) return [];
  // The order stops at the segment: rows of a day that differ in `is_brand` or scope alone come in
  // no fixed order.
  return all(
    store.db,
    `SELECT * FROM v_gsc_daily_segments
     WHERE site_uid = :siteUid AND source_id = :sourceId AND ruleset_hash = :rulesetHash
       AND date BETWEEN :startDate AND :endDate
       AND (:filterScope IS NULL OR filter_scope = :filterScope)
     ORDER BY date, primary_segment`,
    { siteUid, sourceId, rulesetHash, ...dayRange(options), filterScope: options.filterScope || null },
  );
}

/** The service lets SQLite add up pages: `getPagesDays` by day, `getWindowPages` by page. */
export function getDailyPageRows(
  store: GscStore,
  siteUid: string,
  startDate: string,
  endDate: string,
  options: Source = {},
): DailyPageRow[] {
  const sourceId = readSourceId(store, siteUid, options.sourceId);
  if (sourceId === null) return [];
  // The bounds go in as given, without `dayRange`, so an empty end date matches no rows here.
  return all(
    store.db,
    `SELECT date, page_url AS page, clicks, impressions, position FROM v_gsc_daily_page_resolved
     WHERE site_uid = :siteUid AND source_id = :sourceId AND date BETWEEN :startDate AND :endDate
     ORDER BY date`,
    { siteUid, sourceId, startDate, endDate },
  );
}
