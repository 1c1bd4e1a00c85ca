/*
 * Replaces what is stored of a day's Search Console figures for one site, source, date and filter
 * scope. The four functions ending in InTx take the same path: settleKey checks the input and
 * settles the source, the old rows are deleted, the new ones inserted, and logReplacement records
 * the outcome. They open no transaction themselves, so a caller must already hold one; their
 * namesakes without the suffix open it with writeTx. An empty partition is logged too, which lets
 * getPropertyDays show zeros for a day that was collected but had no figures.
 */
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { noteChange } from '../changes.ts';
import { run, statement } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { GscStore } from './gsc-store.ts';
import { type KnownIds, pageIdsInTx, queryIdsInTx } from './interned-texts.ts';
import { type GscGrain, logPartitionInTx } from './partition-log.ts';
import {
  assertFilterScope,
  assertFinalDataState,
  assertIsoDate,
  assertUnfilteredScope,
  type MetricRow,
  validateMetricRow,
} from './partition-rules.ts';
import { writeSourceIdInTx } from './sources.ts';

export type QueryRow = MetricRow & { query: string };
export type PageRow = MetricRow & { page: string };
export type QueryPageRow = QueryRow & PageRow;

/** What is said of every partition, whatever its figures. */
export type PartitionInput = {
  siteUid: string;
  date: string;
  /** The data state of the Search Console request; only "final" is kept. */
  dataState: string;
} & Optional<{
  sourceId: number;
  truncated: boolean;
  pagesRead: number | null;
  fetchedAt: string;
  /** Whether the day itself was final when fetched. If not, it is collected again. */
  finalAtFetch: boolean;
  knownIds: KnownIds;
}>;

type Scoped = { filterScope: string };

/** A day's total; without a row, the day has none. */
export type SitePartitionInput = PartitionInput &
  Optional<{ row: MetricRow }> &
  (({ anchorKind: 'property' } & Scoped) | ({ anchorKind: 'page' } & Optional<Scoped>));
/** Rows are taken one by one, so that whoever reads them from somewhere need not have all of them in memory. */
export type QueryPartitionInput = PartitionInput & Scoped & { rows: Iterable<QueryRow> };
/**
 * The scope may be left out here and for query pages, since both go through assertUnfilteredScope;
 * queries can be kept under a country filter and must name theirs.
 */
export type PagePartitionInput = PartitionInput & Optional<Scoped> & { rows: Iterable<PageRow> };
export type QueryPagePartitionInput = PartitionInput & Optional<Scoped> & { rows: Iterable<QueryPageRow> };

type PartitionKey = { siteUid: string; sourceId: number; date: string; filterScope: string };

/**
 * The four parameters are named as the fields of PartitionKey, so a key can be bound as it is.
 */
const IN_PARTITION =
  'site_uid = :siteUid AND source_id = :sourceId AND date = :date AND filter_scope = :filterScope';

/** The service stores all partitions of a day together, with `replaceDayBundle`. These four store one alone. */
export function replaceSitePartition(store: GscStore, input: SitePartitionInput): void {
  writeTx(store.db, () => replaceSitePartitionInTx(store, input));
}

export function replaceQueryPartition(store: GscStore, input: QueryPartitionInput): number {
  return writeTx(store.db, () => replaceQueryPartitionInTx(store, input));
}

export function replacePagePartition(store: GscStore, input: PagePartitionInput): number {
  return writeTx(store.db, () => replacePagePartitionInTx(store, input));
}

export function replaceQueryPagePartition(store: GscStore, input: QueryPagePartitionInput): number {
  return writeTx(store.db, () => replaceQueryPagePartitionInTx(store, input));
}

export function replaceSitePartitionInTx(store: GscStore, input: SitePartitionInput): void {
  const { anchorKind, row } = input;
  // The check reads input.anchorKind, not the destructured anchorKind, because only that narrows
  // the union and makes filterScope a string for a property.
  const key = settleKey(store, input, () =>
    input.anchorKind === 'property'
      ? assertFilterScope(input.filterScope)
      : assertUnfilteredScope(input.filterScope, 'gsc_daily_site (page anchor)'),
  );
  // Settled once, so that the stored row and its log entry carry the same time; logReplacement
  // would otherwise read the clock again.
  const fetchedAt = input.fetchedAt ?? isoUtcNow();
  // A day's property total and page total share the table and the key, so the delete must name the
  // anchor kind or it would take the other one along.
  run(store.db, `DELETE FROM gsc_daily_site WHERE ${IN_PARTITION} AND anchor_kind = :anchorKind`, {
    ...key,
    anchorKind,
  });
  if (row) {
    run(
      store.db,
      `INSERT INTO gsc_daily_site (
         site_uid, source_id, date, filter_scope, anchor_kind, clicks, impressions, position, fetched_at
       ) VALUES (
         :siteUid, :sourceId, :date, :filterScope, :anchorKind, :clicks, :impressions, :position, :fetchedAt
       )`,
      {
        ...key,
        anchorKind,
        ...validateMetricRow(row, `gsc_daily_site(${input.date}, ${anchorKind})`),
        fetchedAt,
      },
    );
  }
  const grain = anchorKind === 'property' ? 'property_anchor' : 'page_anchor';
  logReplacement(store, key, grain, row ? 1 : 0, { ...input, fetchedAt });
}

export function replaceQueryPartitionInTx(store: GscStore, input: QueryPartitionInput): number {
  const key = settleKey(store, input, () => assertFilterScope(input.filterScope));
  // The insert below has no conflict clause, so rows of an earlier fetch have to be gone first.
  // This also drops queries that the new fetch no longer lists.
  run(store.db, `DELETE FROM gsc_daily_query WHERE ${IN_PARTITION}`, key);
  const queryId = queryIdsInTx(store, input.knownIds);
  const insert = `INSERT INTO gsc_daily_query (
     site_uid, source_id, date, filter_scope, query_id, clicks, impressions, position
   ) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`;
  const count = insertRows(store, insert, key, 'gsc_daily_query', input.rows, ({ query }) => [
    queryId(query),
  ]);
  logReplacement(store, key, 'query', count, input);
  return count;
}

export function replacePagePartitionInTx(store: GscStore, input: PagePartitionInput): number {
  const key = settleKey(store, input, () => assertUnfilteredScope(input.filterScope, 'gsc_daily_page'));
  run(store.db, `DELETE FROM gsc_daily_page WHERE ${IN_PARTITION}`, key);
  const pageId = pageIdsInTx(store, input.knownIds);
  const insert = `INSERT INTO gsc_daily_page (
     site_uid, source_id, date, filter_scope, page_id, clicks, impressions, position
   ) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`;
  const count = insertRows(store, insert, key, 'gsc_daily_page', input.rows, ({ page }) => [pageId(page)]);
  logReplacement(store, key, 'page', count, input);
  return count;
}

export function replaceQueryPagePartitionInTx(store: GscStore, input: QueryPagePartitionInput): number {
  const key = settleKey(store, input, () => assertUnfilteredScope(input.filterScope, 'gsc_daily_query_page'));
  run(store.db, `DELETE FROM gsc_daily_query_page WHERE ${IN_PARTITION}`, key);
  const queryId = queryIdsInTx(store, input.knownIds);
  const pageId = pageIdsInTx(store, input.knownIds);
  const insert = `INSERT INTO gsc_daily_query_page (
     site_uid, source_id, date, filter_scope, query_id, page_id, clicks, impressions, position
   ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`;
  // The ids must come in the order of the columns query_id, page_id: they are bound by position,
  // and the sort goes by the first before the second.
  const count = insertRows(store, insert, key, 'gsc_daily_query_page', input.rows, ({ query, page }) => [
    queryId(query),
    pageId(page),
  ]);
  logReplacement(store, key, 'query_page', count, input);
  return count;
}

/**
 * The scope check comes as a callback so that it runs after those of state and date, yet before
 * writeSourceIdInTx: input that fails a check writes no source.
 */
function settleKey(store: GscStore, input: PartitionInput, settleScope: () => string): PartitionKey {
  const { siteUid, date } = input;
  assertFinalDataState(input.dataState);
  assertIsoDate(date);
  const filterScope = settleScope();
  return { siteUid, sourceId: writeSourceIdInTx(store, siteUid, input.sourceId), date, filterScope };
}

/** Answers how many rows there were. */
function insertRows<Row extends MetricRow>(
  store: GscStore,
  sql: string,
  { siteUid, sourceId, date, filterScope }: PartitionKey,
  table: string,
  rows: Iterable<Row>,
  idsOf: (row: Row) => number[],
): number {
  const context = `${table}(${date})`;
  // Reads the iterable to its end before the first insert, but keeps only ids and figures of each
  // row, not its texts.
  const found = Array.from(rows, (row) => ({ ids: idsOf(row), ...validateMetricRow(row, context) }));
  // Noted once for the whole partition, as the rows below go straight to the prepared statement.
  if (found.length > 0) noteChange(store.db, sql, { siteUid });
  // In the order of the table's key, each row goes where the last one went.
  found.sort((a, b) => compareIds(a.ids, b.ids));
  const insert = statement(store.db, sql);
  for (const [index, { ids, clicks, impressions, position }] of found.entries()) {
    // The last of the rows with the same key stays. SQLite could see to that, and would take a fifth longer.
    const next = found[index + 1];
    // The sort is stable, so rows with equal ids stand side by side in the order they came. Of [7,
    // 2], [3, 9], [7, 2] it makes [3, 9], [7, 2], [7, 2]; the middle one is passed over and the
    // later [7, 2] is inserted.
    if (next && compareIds(ids, next.ids) === 0) continue;
    insert.run(siteUid, sourceId, date, filterScope, ...ids, clicks, impressions, position);
  }
  // Counts the rows as they came, repeated ones included, and this number goes into the log.
  return found.length;
}

/**
 * Rows with a single id get 0 for the second, so [5] and [5] compare as equal, while [5, 2] and
 * [5, 9] give 0, then -7.
 */
function compareIds([a, b = 0]: number[], [c, d = 0]: number[]): number {
  return a! - c! || b - d;
}

/**
 * What the caller leaves out is logged as a complete fetch, made now, of a day that was already
 * final. A day logged with finalAtFetch false is passed over by getPropertyDays.
 */
function logReplacement(
  store: GscStore,
  { sourceId, date, filterScope }: PartitionKey,
  grain: GscGrain,
  rowCount: number,
  { truncated = false, pagesRead = null, fetchedAt = isoUtcNow(), finalAtFetch = true }: PartitionInput,
): void {
  const facts = { rowCount, truncated, pagesRead, fetchedAt, finalAtFetch };
  logPartitionInTx(store, { sourceId, date, filterScope, grain, ...facts });
}
