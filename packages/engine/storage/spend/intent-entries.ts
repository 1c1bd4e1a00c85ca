import { wholeMicros } from '#dfs/micros.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { DfsStore } from './dfs-store.ts';
import type { DispatchMode, DispatchNamespace, IntentState } from './dispatch-intents.ts';

/**
 * - fetched: a live request was answered with its result.
 * - submitted: the provider accepted it.
 * - rejected: the provider didn't.
 * - ambiguous: it may have been sent, but no answer came back.
 * - released: nothing was sent.
 */
export type EntryOutcome = 'fetched' | 'submitted' | 'rejected' | 'ambiguous' | 'released';

/** One provider request of a dispatch intent. */
export interface IntentEntryRow {
  intent_id: string;
  entry_index: number;
  cache_key: string;
  sample_index: number;
  estimated_micros: number;
  context_json: string;
  /** Null while nobody knows what became of the request. */
  outcome: EntryOutcome | null;
  /** When somebody took it on to turn its result into observations. */
  materialised_at: string | null;
}

/** An entry with what its intent knows about turning results into observations. */
export interface OwedEntryRow extends IntentEntryRow {
  site_uid: string | null;
  namespace: DispatchNamespace;
  mode: DispatchMode;
  intent_state: IntentState;
  intent_context_json: string;
  intent_created_at: string;
}

const OWED_ENTRIES = `
  SELECT entry.*, intent.site_uid, intent.namespace, intent.mode, intent.state AS intent_state,
    intent.context_json AS intent_context_json, intent.created_at AS intent_created_at
  FROM dfs_intent_entries AS entry JOIN dfs_dispatch_intents AS intent USING (intent_id)`;

export function listIntentEntries(spend: DfsStore, intentId: string): IntentEntryRow[] {
  return all(spend.db, 'SELECT * FROM dfs_intent_entries WHERE intent_id = :intentId ORDER BY entry_index', {
    intentId,
  });
}

/** How many entries, of any intent, ask for the same request sample. */
export function countIntentEntries(spend: DfsStore, cacheKey: string, sampleIndex = 1): number {
  return get<{ count: number }>(
    spend.db,
    `SELECT count(*) AS count FROM dfs_intent_entries
     WHERE cache_key = :cacheKey AND sample_index = :sampleIndex`,
    { cacheKey, sampleIndex },
  )!.count;
}

/**
 * The entries that a request sample's result is still owed to. The service goes through all that are owed, with
 * `listMaterialisableEntries`.
 */
export function listUnmaterialisedEntries(
  spend: DfsStore,
  cacheKey: string,
  sampleIndex = 1,
): OwedEntryRow[] {
  return all(
    spend.db,
    `${OWED_ENTRIES}
     WHERE entry.cache_key = :cacheKey AND entry.sample_index = :sampleIndex AND entry.materialised_at IS NULL
       AND (entry.outcome IS NULL OR entry.outcome IN ('fetched', 'submitted', 'ambiguous'))
     ORDER BY entry.intent_id, entry.entry_index`,
    { cacheKey, sampleIndex },
  );
}

/**
 * The accepted entries whose tasks are final, so that their results can become observations now. Asked for by name, the
 * final states would bring up every task that was ever bought, and the few entries only after them.
 */
export function listMaterialisableEntries(spend: DfsStore): OwedEntryRow[] {
  return all(
    spend.db,
    `${OWED_ENTRIES}
     JOIN dfs_pending_tasks AS task USING (cache_key, sample_index)
     WHERE entry.materialised_at IS NULL AND entry.outcome IN ('fetched', 'submitted')
       AND task.status NOT IN ('submitted', 'ambiguous')
     ORDER BY entry.intent_id, entry.entry_index`,
  );
}

export function setIntentEntryOutcome(
  spend: DfsStore,
  intentId: string,
  entryIndex: number,
  outcome: EntryOutcome | null,
): void {
  writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_intent_entries SET outcome = :outcome
       WHERE intent_id = :intentId AND entry_index = :entryIndex`,
      { intentId, entryIndex, outcome },
    ),
  );
}

/** Records that the provider turned out to have accepted an entry of an interrupted request, and its charge. */
export function acceptIntentEntry(
  spend: DfsStore,
  intentId: string,
  entryIndex: number,
  { micros, source }: { micros: number; source: string },
): void {
  const charge = JSON.stringify({ micros: wholeMicros(micros), source });
  writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_intent_entries
       SET outcome = 'submitted', context_json = json_set(context_json, '$.charge', json(:charge))
       WHERE intent_id = :intentId AND entry_index = :entryIndex`,
      { intentId, entryIndex, charge },
    ),
  );
}

/** Takes an entry on. Only one caller ever gets true, and only that one may store its observations. */
export function claimIntentEntry(
  spend: DfsStore,
  intentId: string,
  entryIndex: number,
  now: string = isoUtcNow(),
): boolean {
  const changed = writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_intent_entries SET materialised_at = :now
       WHERE intent_id = :intentId AND entry_index = :entryIndex AND materialised_at IS NULL`,
      { intentId, entryIndex, now },
    ),
  );
  return changed === 1;
}

/**
 * Has the results that were taken on in the hours before a time be stored again, which does no harm: a copy of the
 * workspace may lack some of them. Answers how many.
 */
export function storeAgainSince(spend: DfsStore, time: string): number {
  return writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_intent_entries AS entry SET materialised_at = NULL
       WHERE materialised_at >= strftime(
           '%Y-%m-%dT%H:%M:%SZ', min(:time, (SELECT max(materialised_at) FROM dfs_intent_entries)), '-12 hours'
         )
         AND outcome IN ('fetched', 'submitted') AND EXISTS (
           SELECT 1 FROM dfs_pending_tasks AS task
           WHERE task.cache_key = entry.cache_key AND task.sample_index = entry.sample_index
             AND task.status = 'completed'
         )`,
      { time },
    ),
  );
}
