import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import {
  type DispatchIntentRow,
  listOpenDispatchIntents,
  settleReconciledIntent,
} from '#engine/storage/spend/dispatch-intents.ts';
import { listIntentEntries } from '#engine/storage/spend/intent-entries.ts';
import { getPendingTask, markPendingStatus } from '#engine/storage/spend/pending-tasks.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DataForSeoLogin } from '../auth/dataforseo-login.ts';
import type { ServiceContext } from '../service-context.ts';
import { chargeOf } from '../sources/dataforseo/ask-dataforseo.ts';
import type { Fate } from './fates.ts';
import { LISTED_MS, type ListedTasks, listTasks } from './list-tasks.ts';
import { serviceOf } from './paid-services.ts';
import { heldTaskId, isUnsettled, saveFates, tagOf } from './save-fates.ts';

/** A request that was cut off may still be on its way through the provider. */
const ARRIVES_WITHIN_MS = 15 * 60_000;

/**
 * Asks the provider what became of the requests whose answers never came back, and settles them. A task that it did
 * take on is collected like any other, and one that it never got can be sent again. It costs nothing.
 */
export async function findLostAnswers(
  service: ServiceContext,
  login: DataForSeoLogin,
  signal: AbortSignal,
): Promise<void> {
  const { dfs } = service.stores;
  const running = new Set(service.jobs.active().map(({ state, id }) => (state === 'running' ? id : null)));
  const lost = listOpenDispatchIntents(dfs).filter(({ job_id }) => job_id === null || !running.has(job_id));
  const byFamily = Map.groupBy(lost, ({ namespace }) => serviceOf(namespace)?.family);
  for (const [family, intents] of byFamily) {
    if (family === undefined) continue;
    const since = Math.min(...intents.map(({ created_at }) => Date.parse(created_at)));
    const listed = await listTasks(service, login, family, { since: new Date(since), signal });
    for (const intent of intents) settleBy(listed, intent, dfs);
  }
}

function settleBy({ byTag, isWhole }: ListedTasks, intent: DispatchIntentRow, dfs: DfsStore): void {
  const { intent_id: intentId, updated_at: sentAt } = intent;
  const age = Date.now() - Date.parse(sentAt);
  const fates = new Map<number, Fate>();
  for (const entry of listIntentEntries(dfs, intentId).filter(isUnsettled)) {
    const task = byTag.get(tagOf(intentId, entry.entry_index));
    const micros = chargeOf(task?.cost);
    if (task && micros !== null) fates.set(entry.entry_index, { is: 'bought', taskId: task.id, micros });
    else if (!task && isWhole && age > ARRIVES_WITHIN_MS && age < LISTED_MS) {
      fates.set(entry.entry_index, { is: 'refused', micros: 0, why: 'DataForSEO never got this request.' });
    }
  }
  if (fates.size > 0) saveFates(dfs, intentId, fates, 'look-up');
  else if (age >= LISTED_MS) giveUp(dfs, intent);
}

/** Nobody can tell any more. The money goes on counting until the owner clears it. */
function giveUp(dfs: DfsStore, { intent_id: intentId }: DispatchIntentRow): void {
  const note = 'Estimate: DataForSEO no longer tells whether it got this request.';
  joinWrites(dfs.db, () => {
    settleReconciledIntent(dfs, intentId, 0, note, { keepLedgerEstimate: true });
    for (const { entry_index, cache_key, sample_index } of listIntentEntries(dfs, intentId)) {
      const isHeld =
        getPendingTask(dfs, cache_key, sample_index)?.task_id === heldTaskId(intentId, entry_index);
      if (isHeld) markPendingStatus(dfs, cache_key, sample_index, 'expired', { lastError: note });
    }
  });
}
