import { all } from '#engine/storage/query.ts';
import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import { type DispatchIntentRow, markIntentDispatched } from '#engine/storage/spend/dispatch-intents.ts';
import { acceptIntentEntry, listIntentEntries } from '#engine/storage/spend/intent-entries.ts';
import { settleSpend } from '#engine/storage/spend/spend-ledger.ts';
import { correctSearchCost } from '#engine/storage/workspace/rank-observations.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import type { DataForSeoLogin } from '../../auth/dataforseo-login.ts';
import type { ServiceContext } from '../../service-context.ts';
import { chargeOf } from '../../sources/dataforseo/ask-dataforseo.ts';
import { chargedFor, tagOf } from '../save-fates.ts';
import { type ListedTasks, listTasksOf } from './list-tasks.ts';

/**
 * The requests whose charge can still sink: what an AI Overview costs is returned when none came. They are looked at
 * for a day from when their results were stored, which may be long after they were bought.
 */
export function listUnsureCharges({ db, nowFn }: DfsStore): DispatchIntentRow[] {
  return all(
    db,
    `SELECT * FROM dfs_dispatch_intents AS intent
     WHERE state IN ('dispatched', 'reconciled') AND actual_micros > 0 AND EXISTS (
       SELECT 1 FROM dfs_intent_entries AS entry JOIN dfs_pending_tasks AS task USING (cache_key, sample_index)
       WHERE entry.intent_id = intent.intent_id AND task.status = 'completed'
         AND (entry.materialised_at IS NULL OR entry.materialised_at > :since)
         AND task.params_json ->> '$.load_async_ai_overview'
     )`,
    { since: isoUtcNow(new Date(nowFn().getTime() - DAY_MS)) },
  );
}

/** Replaces what was charged at first by what the provider lists by now. */
export async function correctCharges(
  service: ServiceContext,
  login: DataForSeoLogin,
  signal: AbortSignal,
): Promise<void> {
  const { dfs } = service.stores;
  for await (const { intents, listed } of listTasksOf(service, login, listUnsureCharges(dfs), signal)) {
    for (const intent of intents) correct(service.stores, intent, listed);
  }
}

function correct(
  { dfs, workspace }: ServiceContext['stores'],
  intent: DispatchIntentRow,
  { byTag }: ListedTasks,
): void {
  const { intent_id: intentId, ledger_id: ledgerId, site_uid: siteUid, actual_micros: before } = intent;
  const corrected = listIntentEntries(dfs, intentId).flatMap((entry) => {
    const micros = chargeOf(byTag.get(tagOf(intentId, entry.entry_index))?.cost);
    // The search itself is never free.
    return micros && micros !== chargedFor(entry) ? { ...entry, micros } : [];
  });
  // First where it is shown: should the service end in between, the ledger still tells that there is something to correct.
  for (const { cache_key: cacheKey, micros } of corrected) {
    if (siteUid !== null) correctSearchCost(workspace, { siteUid, cacheKey, costMicros: micros });
  }
  joinWrites(dfs.db, () => {
    for (const { entry_index: index, micros } of corrected) {
      acceptIntentEntry(dfs, intentId, index, { micros, source: 'look-up' });
    }
    const chargedMicros = sumOf(listIntentEntries(dfs, intentId), chargedFor);
    if (chargedMicros === before || ledgerId === null) return;
    markIntentDispatched(dfs, intentId, { actualMicros: chargedMicros, entryOutcomes: [] });
    settleSpend(dfs, ledgerId, chargedMicros, { note: 'Charged as DataForSEO lists it.' });
  });
}
