import type { QuerySegment } from '#gsc-segments/query-classifier.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { noteChange } from '../changes.ts';
import { all, flag, get, run, statement } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { GscStore } from './gsc-store.ts';
import { internQueriesInTx } from './interned-texts.ts';

export type QueryClassification = {
  isBrand: boolean;
  primarySegment: QuerySegment;
} & Optional<{ reviewFlags: string[] }>;

export type QueryClassificationItem = QueryClassification & { query: string };

/**
 * Keeps how a ruleset, named by its hash, classified a site's queries; answers how many. The service knows the ids and
 * takes `classifyStoredQueries`.
 */
export function upsertQueryClassifications(
  store: GscStore,
  siteUid: string,
  rulesetHash: string,
  items: QueryClassificationItem[],
): number {
  assertRulesetHash(rulesetHash);
  if (items.length === 0) return 0;
  return writeTx(store.db, () => {
    const queries = items.map((item) => item.query);
    const queryIds = internQueriesInTx(store, queries);
    const byId = items.map((item) => ({ ...item, queryId: queryIds.get(item.query)! }));
    return writeClassificationsInTx(store, siteUid, rulesetHash, byId);
  });
}

/** The same for queries whose ids are known, in half the time. */
export function classifyStoredQueries(
  store: GscStore,
  siteUid: string,
  rulesetHash: string,
  items: (QueryClassification & { queryId: number })[],
): number {
  assertRulesetHash(rulesetHash);
  return writeTx(store.db, () => writeClassificationsInTx(store, siteUid, rulesetHash, items));
}

export interface StoredQuery {
  query_id: number;
  query_text: string;
}

/**
 * The site's queries, of any source and day, that the ruleset has yet to classify. The service reads them in parts:
 * `getUnclassifiedQueryIds`, then `getQueries`.
 */
export function getUnclassifiedQueries(store: GscStore, siteUid: string, rulesetHash: string): StoredQuery[] {
  return getQueries(store, getUnclassifiedQueryIds(store, siteUid, rulesetHash));
}

/** Their ids alone, for whoever works through more of them than the memory should hold. */
export function getUnclassifiedQueryIds({ db }: GscStore, siteUid: string, rulesetHash: string): number[] {
  // With EXCEPT, SQLite would sort every day's rows before it drops the repeated ones.
  const list = get<{ ids: string }>(
    db,
    `SELECT json_group_array(query_id ORDER BY query_id) AS ids FROM (
       SELECT DISTINCT query_id FROM gsc_daily_query
       WHERE site_uid = :siteUid AND query_id NOT IN (
         SELECT query_id FROM gsc_query_classifications
         WHERE site_uid = :siteUid AND ruleset_hash = :rulesetHash
       )
     )`,
    { siteUid, rulesetHash },
  );
  return JSON.parse(list!.ids);
}

export interface SourceDays {
  siteUid: string;
  sourceId: number;
  dates: readonly string[];
}

/** Those of some days alone, which takes no longer however many days are stored. */
export function getUnclassifiedQueryIdsOn(
  { db }: GscStore,
  { siteUid, sourceId, dates }: SourceDays,
  rulesetHash: string,
): number[] {
  return all<{ query_id: number }>(
    db,
    `SELECT DISTINCT query_id FROM gsc_daily_query AS day
     WHERE site_uid = :siteUid AND source_id = :sourceId AND date IN (SELECT value FROM json_each(:dates))
       AND NOT EXISTS (
         SELECT 1 FROM gsc_query_classifications
         WHERE site_uid = :siteUid AND ruleset_hash = :rulesetHash AND query_id = day.query_id
       )`,
    { siteUid, sourceId, dates: JSON.stringify(dates), rulesetHash },
  ).map(({ query_id }) => query_id);
}

export function getQueries({ db }: GscStore, queryIds: number[]): StoredQuery[] {
  return all(
    db,
    `SELECT query_id, query_text FROM gsc_queries WHERE query_id IN (SELECT value FROM json_each(:queryIds))
     ORDER BY query_id`,
    { queryIds: JSON.stringify(queryIds) },
  );
}

/** Forgets what every other ruleset said of the site's queries; answers how many. */
export function deleteStaleClassifications(
  store: GscStore,
  siteUid: string,
  keptRulesetHash: string,
): number {
  return writeTx(store.db, () =>
    run(
      store.db,
      `DELETE FROM gsc_query_classifications
       WHERE site_uid = :siteUid AND ruleset_hash <> :keptRulesetHash`,
      { siteUid, keptRulesetHash },
    ),
  );
}

function assertRulesetHash(rulesetHash: string): void {
  if (rulesetHash.trim() === '') throw new AppError('invalid_input', 'rulesetHash must be non-empty.');
}

function writeClassificationsInTx(
  { db }: GscStore,
  siteUid: string,
  rulesetHash: string,
  items: (QueryClassification & { queryId: number })[],
): number {
  const sql = `INSERT INTO gsc_query_classifications (
       site_uid, ruleset_hash, query_id, is_brand, primary_segment, review_flags_json
     ) VALUES (?, ?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET is_brand = excluded.is_brand, primary_segment = excluded.primary_segment,
       review_flags_json = excluded.review_flags_json`;
  const insert = statement(db, sql);
  if (items.length > 0) noteChange(db, sql, { siteUid });
  for (const { queryId, isBrand, primarySegment, reviewFlags = [] } of items) {
    const flags = JSON.stringify(reviewFlags);
    insert.run(siteUid, rulesetHash, queryId, flag(isBrand), primarySegment, flags);
  }
  return items.length;
}
