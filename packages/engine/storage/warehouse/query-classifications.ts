import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { all, flag, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { GscStore } from './gsc-store.ts';
import { internQueriesInTx } from './interned-texts.ts';

export type QuerySegment =
  'brand' | 'core_local' | 'general_service_guide' | 'conversational_prompt' | 'ambiguous_out_of_area';

export type QueryClassificationItem = {
  query: string;
  isBrand: boolean;
  primarySegment: QuerySegment;
} & Optional<{ reviewFlags: string[] }>;

/** Keeps how a ruleset, named by its hash, classified a site's queries; answers how many. */
export function upsertQueryClassifications(
  store: GscStore,
  siteUid: string,
  rulesetHash: string,
  items: QueryClassificationItem[],
): number {
  if (rulesetHash.trim() === '') throw new AppError('invalid_input', 'rulesetHash must be non-empty.');
  if (items.length === 0) return 0;
  return writeTx(store.db, () => {
    const queries = items.map((item) => item.query);
    const queryIds = internQueriesInTx(store, queries);
    for (const { query, isBrand, primarySegment, reviewFlags = [] } of items) {
      run(
        store.db,
        `INSERT OR REPLACE INTO gsc_query_classifications (
           site_uid, ruleset_hash, query_id, is_brand, primary_segment, review_flags_json
         ) VALUES (:siteUid, :rulesetHash, :queryId, :isBrand, :primarySegment, :reviewFlags)`,
        {
          siteUid,
          rulesetHash,
          queryId: queryIds.get(query)!,
          isBrand: flag(isBrand),
          primarySegment,
          reviewFlags: JSON.stringify(reviewFlags),
        },
      );
    }
    return items.length;
  });
}

/** The site's queries, of any source and day, that the ruleset has yet to classify. */
export function getUnclassifiedQueries(
  store: GscStore,
  siteUid: string,
  rulesetHash: string,
): { query_id: number; query_text: string }[] {
  return all(
    store.db,
    `SELECT query_id, query_text FROM gsc_queries
     WHERE query_id IN (
       SELECT query_id FROM gsc_daily_query WHERE site_uid = :siteUid
       EXCEPT
       SELECT query_id FROM gsc_query_classifications
       WHERE site_uid = :siteUid AND ruleset_hash = :rulesetHash
     )
     ORDER BY query_id`,
    { siteUid, rulesetHash },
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
