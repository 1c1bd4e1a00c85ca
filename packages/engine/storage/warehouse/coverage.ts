import { datesBetween } from '#shared/calendar-day.ts';
import type { Period } from '#shared/history/periods.ts';
import type { Optional } from '#shared/optional.ts';
import { all, get } from '../query.ts';
import type { GscStore } from './gsc-store.ts';
import type { GscGrain } from './partition-log.ts';
import { UNFILTERED } from './partition-rules.ts';
import { readSourceId } from './sources.ts';

/** The most dates that a coverage lists; its counts stay exact. */
export const MAX_LISTED_DATES = 60;

export interface RequiredPartition {
  grain: GscGrain;
  filterScope: string;
}

/** How far a source's figures reach. Every figure is null while no final day was collected. */
export interface SourceCoverage {
  dataThrough: string | null;
  coveredFrom: string | null;
  /** Days in between that still miss some partition. */
  missingDays: number | null;
  missingDates: string[];
  /** Partitions in between that the row cap cut short. */
  truncatedPartitions: number | null;
  truncatedDates: string[];
}

const IS_REQUIRED = `(grain, filter_scope) IN (
  SELECT value ->> 'grain', value ->> 'filterScope' FROM json_each(:required)
)`;

/** Google can tell a day's total by page before it lists the pages that make it up. */
export const DAYS_WITHOUT_PAGES = `
  SELECT total.date FROM gsc_partition_log AS total JOIN gsc_partition_log AS page
    USING (source_id, date, search_type, filter_scope)
  WHERE source_id = :sourceId AND date BETWEEN :startDate AND :endDate AND search_type = 'web'
    AND total.grain = 'page_anchor' AND total.row_count > 0 AND page.grain = 'page' AND page.row_count = 0`;

/**
 * Google sometimes leaves all searches out of a day by mistake. It also keeps back rare ones, which can be all of a quiet
 * day, so it counts as a mistake only where the days around it let one expect ten listed impressions, and the same weekday
 * a week before or after had some: nobody may search for an office on Sundays but by rare words.
 */
export const DAYS_WITHOUT_SEARCHES = `
  SELECT log.date FROM gsc_partition_log AS log JOIN gsc_sources AS source USING (source_id)
    JOIN gsc_daily_site AS total
      ON total.site_uid = source.site_uid AND total.source_id = log.source_id AND total.date = log.date
      AND total.filter_scope = log.filter_scope AND total.anchor_kind = 'property'
  WHERE log.source_id = :sourceId AND log.date BETWEEN :startDate AND :endDate AND log.search_type = 'web'
    AND log.grain = 'query' AND log.row_count = 0
    AND total.impressions >= 10
    AND EXISTS (
      SELECT 1 FROM gsc_partition_log AS weekday
      WHERE weekday.source_id = log.source_id AND weekday.search_type = 'web' AND weekday.grain = 'query'
        AND weekday.date IN (date(log.date, '-7 days'), date(log.date, '+7 days'))
        AND weekday.filter_scope = log.filter_scope AND weekday.row_count > 0
    )
    AND total.impressions * (
      SELECT sum(impressions) FROM gsc_daily_query AS listed
      WHERE listed.site_uid = source.site_uid AND listed.source_id = log.source_id
        AND listed.date BETWEEN date(log.date, '-3 days') AND date(log.date, '+3 days')
        AND listed.filter_scope = log.filter_scope
    ) >= 10 * (
      SELECT sum(impressions) FROM gsc_daily_site AS counted
      WHERE counted.site_uid = source.site_uid AND counted.source_id = log.source_id
        AND counted.date BETWEEN date(log.date, '-3 days') AND date(log.date, '+3 days')
        AND counted.date <> log.date AND counted.filter_scope = log.filter_scope
        AND counted.anchor_kind = 'property'
    )`;

/**
 * The first day on which Google showed a property. Those before say nothing: a site that was launched or moved there later
 * has zeros on them too.
 */
export const FIRST_SHOWN_DAY = `
  SELECT date FROM gsc_daily_site
  WHERE site_uid = (SELECT site_uid FROM gsc_sources WHERE source_id = :sourceId) AND source_id = :sourceId
    AND filter_scope = :filterScope AND impressions > 0
  ORDER BY date LIMIT 1`;

/** The same, to compare days with. Of a property that was never shown, every day counts. */
export const SHOWN_FROM = `coalesce((${FIRST_SHOWN_DAY}), '')`;

/** What a day needs before it counts as collected. Figures by page are never filtered by country. */
export function requiredGscPartitions(filterScope: string): RequiredPartition[] {
  return [
    { grain: 'property_anchor', filterScope },
    { grain: 'query', filterScope },
    { grain: 'page_anchor', filterScope: UNFILTERED },
    { grain: 'page', filterScope: UNFILTERED },
    { grain: 'query_page', filterScope: UNFILTERED },
  ];
}

/** The days whose every required partition was final when fetched. */
export function completeDates(
  store: GscStore,
  sourceId: number,
  startDate: string,
  endDate: string,
  required: RequiredPartition[],
): Set<string> {
  const rows = all<{ date: string }>(
    store.db,
    `SELECT date FROM gsc_partition_log
     WHERE source_id = :sourceId AND date BETWEEN :startDate AND :endDate
       AND search_type = 'web' AND final_at_fetch = 1 AND ${IS_REQUIRED}
     GROUP BY date HAVING count(*) = :needed`,
    { sourceId, startDate, endDate, required: JSON.stringify(required), needed: required.length },
  );
  return new Set(rows.map(({ date }) => date));
}

/**
 * The days of which one kind of partition was final when fetched, from the first on which Google showed the property, and
 * whether the row limit cut it short. One without rows is unknown while Google has yet to list the day's pages, or has left
 * out its searches.
 */
export function getFinalDays(
  store: GscStore,
  sourceId: number,
  { grain, filterScope }: RequiredPartition,
  { startDate, endDate }: Period,
): { date: string; truncated: 0 | 1 }[] {
  return all(
    store.db,
    `SELECT date, truncated FROM gsc_partition_log
     WHERE source_id = :sourceId AND date BETWEEN :startDate AND :endDate AND search_type = 'web'
       AND filter_scope = :filterScope AND grain = :grain AND final_at_fetch = 1
       AND date >= ${SHOWN_FROM}
       AND (grain = 'property_anchor' OR row_count > 0 OR date NOT IN (
         ${grain === 'page' ? DAYS_WITHOUT_PAGES : `${DAYS_WITHOUT_PAGES} UNION ${DAYS_WITHOUT_SEARCHES}`}
       ))`,
    { sourceId, grain, filterScope, startDate, endDate },
  );
}

/** The scope to read: the preferred one, unless only unfiltered totals were ever collected. */
export function activeScope(store: GscStore, sourceId: number | null, preferredScope: string): string {
  if (sourceId === null || preferredScope === UNFILTERED) return preferredScope;
  const collected = (filterScope: string) =>
    get(
      store.db,
      `SELECT 1 FROM gsc_partition_log
       WHERE source_id = :sourceId AND search_type = 'web' AND grain = 'property_anchor'
         AND filter_scope = :filterScope
       LIMIT 1`,
      { sourceId, filterScope },
    ) !== null;
  return !collected(preferredScope) && collected(UNFILTERED) ? UNFILTERED : preferredScope;
}

export function getCoverage(store: GscStore, sourceId: number, filterScope: string): SourceCoverage {
  const reach = get<{ coveredFrom: string | null; dataThrough: string | null }>(
    store.db,
    `SELECT min(date) AS coveredFrom, max(date) AS dataThrough FROM gsc_partition_log
     WHERE source_id = :sourceId AND search_type = 'web' AND grain = 'property_anchor'
       AND filter_scope = :filterScope AND final_at_fetch = 1`,
    { sourceId, filterScope },
  )!;
  const { coveredFrom, dataThrough } = reach;
  if (coveredFrom === null || dataThrough === null) {
    return {
      dataThrough: null,
      coveredFrom: null,
      missingDays: null,
      missingDates: [],
      truncatedPartitions: null,
      truncatedDates: [],
    };
  }
  const required = requiredGscPartitions(filterScope);
  const complete = completeDates(store, sourceId, coveredFrom, dataThrough, required);
  const missing = datesBetween(coveredFrom, dataThrough).filter((date) => !complete.has(date));
  const truncated = all<{ date: string }>(
    store.db,
    `SELECT date FROM gsc_partition_log
     WHERE source_id = :sourceId AND date BETWEEN :coveredFrom AND :dataThrough
       AND truncated = 1 AND ${IS_REQUIRED}
     ORDER BY date`,
    { sourceId, coveredFrom, dataThrough, required: JSON.stringify(required) },
  );
  return {
    dataThrough,
    coveredFrom,
    missingDays: missing.length,
    missingDates: missing.slice(0, MAX_LISTED_DATES),
    truncatedPartitions: truncated.length,
    truncatedDates: [...new Set(truncated.map(({ date }) => date))].slice(0, MAX_LISTED_DATES),
  };
}

/** The latest day whose property total was final when fetched, at the given scope or at any. */
export function getLatestFinalDate(
  store: GscStore,
  siteUid: string,
  filterScope?: string,
  options: Optional<{ sourceId: number }> = {},
): string | null {
  const sourceId = readSourceId(store, siteUid, options.sourceId);
  if (sourceId === null) return null;
  const latest = get<{ date: string | null }>(
    store.db,
    `SELECT max(date) AS date FROM gsc_partition_log
     WHERE source_id = :sourceId AND search_type = 'web' AND grain = 'property_anchor' AND final_at_fetch = 1
       AND (:filterScope IS NULL OR filter_scope = :filterScope)`,
    { sourceId, filterScope: filterScope || null },
  );
  return latest!.date;
}

/** The earliest day whose property total was final when fetched, at any scope. */
export function getFirstFinalDate(store: GscStore, sourceId: number): string | null {
  const first = get<{ date: string | null }>(
    store.db,
    `SELECT min(date) AS date FROM gsc_partition_log
     WHERE source_id = :sourceId AND search_type = 'web' AND grain = 'property_anchor' AND final_at_fetch = 1`,
    { sourceId },
  );
  return first!.date;
}

/** Days up to the given one of which something was fetched too early, oldest first; they need collecting again. */
export function nonFinalDates(store: GscStore, sourceId: number, upToDate: string): string[] {
  return all<{ date: string }>(
    store.db,
    `SELECT DISTINCT date FROM gsc_partition_log
     WHERE source_id = :sourceId AND date <= :upToDate AND final_at_fetch = 0
     ORDER BY date`,
    { sourceId, upToDate },
  ).map(({ date }) => date);
}

/** Whether Google has ever shown a source's property in a search. */
export function hasSearches(store: GscStore, sourceId: number): boolean {
  const found = get(
    store.db,
    `SELECT 1 FROM gsc_partition_log
     WHERE source_id = :sourceId AND search_type = 'web' AND grain = 'page_anchor' AND row_count > 0 LIMIT 1`,
    { sourceId },
  );
  return found !== null;
}

/** Since when a source is read. Its days are fetched again until they are final, so after that its own start counts. */
export function readSince(store: GscStore, sourceId: number): string | null {
  const since = get<{ at: string | null }>(
    store.db,
    `SELECT iif(max(final_at_fetch) = 1, created_at, min(fetched_at)) AS at
     FROM gsc_partition_log JOIN gsc_sources USING (source_id) WHERE source_id = :sourceId`,
    { sourceId },
  );
  return since!.at;
}

/** The first day from the given one on that was taken for one without searches. */
export function firstEmptyDate(store: GscStore, sourceId: number, fromDate: string): string | null {
  const first = get<{ date: string | null }>(
    store.db,
    `SELECT min(date) AS date FROM gsc_partition_log
     WHERE source_id = :sourceId AND date >= :fromDate AND search_type = 'web' AND grain = 'page_anchor'
       AND final_at_fetch = 1 AND row_count = 0`,
    { sourceId, fromDate },
  );
  return first!.date;
}

/** The days without their pages that were fetched before a time. */
export function datesWithoutPages(
  store: GscStore,
  sourceId: number,
  { startDate, endDate }: Period,
  fetchedBefore: string,
): Set<string> {
  const rows = all<{ date: string }>(store.db, `${DAYS_WITHOUT_PAGES} AND page.fetched_at < :fetchedBefore`, {
    sourceId,
    startDate,
    endDate,
    fetchedBefore,
  });
  return new Set(rows.map(({ date }) => date));
}

/** The days of which Google left out the searches, as they were fetched before a time. */
export function datesWithoutSearches(
  store: GscStore,
  sourceId: number,
  { startDate, endDate }: Period,
  fetchedBefore: string,
): Set<string> {
  const rows = all<{ date: string }>(
    store.db,
    `${DAYS_WITHOUT_SEARCHES} AND log.fetched_at < :fetchedBefore`,
    { sourceId, startDate, endDate, fetchedBefore },
  );
  return new Set(rows.map(({ date }) => date));
}

/** The days whose total was corrected before a time, while Google left out the searches or pages that make it up. */
export function datesListedEarlier(
  store: GscStore,
  sourceId: number,
  { startDate, endDate }: Period,
  fetchedBefore: string,
): Set<string> {
  const rows = all<{ date: string }>(
    store.db,
    `SELECT DISTINCT date FROM gsc_partition_log AS total JOIN gsc_partition_log AS listed
       USING (source_id, date, search_type, filter_scope)
     WHERE source_id = :sourceId AND date BETWEEN :startDate AND :endDate AND search_type = 'web'
       AND (total.grain, listed.grain) IN (
         VALUES ('property_anchor', 'query'), ('page_anchor', 'page'), ('page_anchor', 'query_page')
       )
       AND listed.fetched_at < total.fetched_at AND total.fetched_at < :fetchedBefore`,
    { sourceId, startDate, endDate, fetchedBefore },
  );
  return new Set(rows.map(({ date }) => date));
}
