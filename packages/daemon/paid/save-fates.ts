import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import {
  type DispatchIntentRow,
  getDispatchIntent,
  markIntentDispatched,
  settleReconciledIntent,
} from '#engine/storage/spend/dispatch-intents.ts';
import {
  acceptIntentEntry,
  type IntentEntryRow,
  listIntentEntries,
  setIntentEntryOutcome,
} from '#engine/storage/spend/intent-entries.ts';
import {
  getPendingTask,
  markPendingStatus,
  type PendingTaskRow,
  savePendingTask,
} from '#engine/storage/spend/pending-tasks.ts';
import { setCache } from '#engine/storage/spend/provider-cache.ts';
import { markLedgerEstimate } from '#engine/storage/spend/spend-ledger.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { parseJson } from '#shared/parse-json.ts';
import { sumOf } from '#shared/sum.ts';
import type { Fate } from './fates.ts';

/** The provider keeps results for so long. */
export const RESULT_DAYS = 30;

/** Sent with each task, and never the same twice: by it a task whose answer got lost is found again. */
export function tagOf(intentId: string, entryIndex: number): string {
  return `${intentId}:${entryIndex}`;
}

/** What stands for a task before the provider has given it an id. */
export function heldTaskId(intentId: string, entryIndex: number): string {
  return `intent:${tagOf(intentId, entryIndex)}`;
}

export function isUnsettled({ outcome }: Pick<IntentEntryRow, 'outcome'>): boolean {
  return outcome === null || outcome === 'ambiguous';
}

/**
 * Writes down what became of a request's tasks, by their places in it, and what that means for the money. While one of
 * them is in doubt, the whole request counts at its estimate. All of it is one transaction, so that the ledger never
 * disagrees with the tasks.
 */
export function saveFates(
  dfs: DfsStore,
  intentId: string,
  fates: ReadonlyMap<number, Fate>,
  from: 'answer' | 'look-up',
): void {
  joinWrites(dfs.db, () => {
    const intent = getDispatchIntent(dfs, intentId)!;
    for (const entry of listIntentEntries(dfs, intentId)) {
      const fate = fates.get(entry.entry_index);
      // Another look-up may have settled it meanwhile.
      if (fate && isUnsettled(entry)) saveFate(dfs, intent, entry, fate, from);
    }
    const entries = listIntentEntries(dfs, intentId);
    if (entries.some(isUnsettled)) {
      const why = [...fates.values()].find(({ is }) => is === 'unknown');
      const note = `Estimate: ${why?.is === 'unknown' ? why.why : 'no answer came back.'}`;
      if (intent.ledger_id !== null) markLedgerEstimate(dfs, intent.ledger_id, note);
      markIntentDispatched(dfs, intentId, { actualMicros: null, entryOutcomes: [], note });
      return;
    }
    const chargedMicros = sumOf(entries, chargedFor);
    const refusal = [...fates.values()].find(({ is }) => is === 'refused');
    const note =
      refusal?.is === 'refused'
        ? refusal.why
        : from === 'answer'
          ? 'Charged as DataForSEO answered.'
          : 'Its answer got lost. Settled by what DataForSEO lists.';
    settleReconciledIntent(dfs, intentId, chargedMicros, note);
    if (from === 'answer') {
      markIntentDispatched(dfs, intentId, { actualMicros: chargedMicros, entryOutcomes: [] });
    }
  });
}

/** What was charged for one task, as far as that is known. */
export function chargedFor({ context_json }: Pick<IntentEntryRow, 'context_json'>): number {
  const { charge } = parseJson(context_json) as { charge?: { micros: number } };
  return charge?.micros ?? 0;
}

function saveFate(
  dfs: DfsStore,
  { intent_id: intentId }: DispatchIntentRow,
  { entry_index: index, cache_key: cacheKey, sample_index: sample }: IntentEntryRow,
  fate: Fate,
  source: string,
): void {
  const task = getPendingTask(dfs, cacheKey, sample);
  // A live request may have been sent anew once its hold had ended, and then the row is the new one's.
  const held = task?.task_id === heldTaskId(intentId, index) ? task : null;
  if (fate.is === 'unknown') {
    setIntentEntryOutcome(dfs, intentId, index, 'ambiguous');
    if (held) markPendingStatus(dfs, cacheKey, sample, 'ambiguous', { lastError: fate.why });
    return;
  }
  acceptIntentEntry(dfs, intentId, index, { micros: fate.micros, source });
  if (fate.is === 'refused') {
    setIntentEntryOutcome(dfs, intentId, index, 'rejected');
    if (held) {
      const { micros: actualMicros, why: lastError } = fate;
      markPendingStatus(dfs, cacheKey, sample, 'failed', { actualMicros, lastError });
    }
    return;
  }
  if (!held) return;
  const isLive = held.endpoint_get === '';
  saveBought(dfs, held, fate.taskId);
  if (fate.result) saveResult(dfs, held, fate.result, fate.micros);
  else if (isLive) {
    markPendingStatus(dfs, cacheKey, sample, 'failed', {
      actualMicros: fate.micros,
      lastError: 'It was charged, and its answer got lost on the way. DataForSEO keeps no live answers.',
    });
  } else markPendingStatus(dfs, cacheKey, sample, 'submitted', { actualMicros: fate.micros });
}

function saveBought(dfs: DfsStore, held: PendingTaskRow, taskId: string): void {
  savePendingTask(dfs, {
    cacheKey: held.cache_key,
    sampleIndex: held.sample_index,
    siteUid: held.site_uid,
    namespace: held.namespace,
    taskId,
    endpointPost: held.endpoint_post,
    endpointGet: held.endpoint_get,
    paramsJson: held.params_json,
    receiptTtlDays: RESULT_DAYS,
    estimatedMicros: held.estimated_micros,
    ttlDays: held.ttl_days,
  });
}

/** Keeps a result that was paid for, as it came, for as long as it serves others who ask the same. */
export function saveResult(dfs: DfsStore, task: PendingTaskRow, result: unknown[], micros: number): void {
  joinWrites(dfs.db, () => {
    setCache(dfs, {
      cacheKey: task.cache_key,
      namespace: task.namespace,
      endpoint: task.endpoint_post,
      paramsJson: task.params_json,
      responseData: result,
      costMicros: micros,
      ttlDays: task.ttl_days,
    });
    markPendingStatus(dfs, task.cache_key, task.sample_index, 'completed', { actualMicros: micros });
  });
}
