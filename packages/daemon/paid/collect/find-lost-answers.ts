import { z } from 'zod';
import { DFS_STATUS } from '#dfs/task-status.ts';
import { hasClockJumped } from '#engine/storage/control/noted-time.ts';
import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import {
  type DispatchIntentRow,
  listOpenDispatchIntents,
  settleReconciledIntent,
} from '#engine/storage/spend/dispatch-intents.ts';
import { listIntentEntries } from '#engine/storage/spend/intent-entries.ts';
import { getPendingTask, markPendingStatus } from '#engine/storage/spend/pending-tasks.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { DAY_MS, MINUTE_MS } from '#shared/durations.ts';
import { parseJson } from '#shared/parse-json.ts';
import { accountOf, type DataForSeoLogin } from '../../auth/dataforseo-login.ts';
import type { ServiceContext } from '../../service-context.ts';
import { askDataForSeo, chargeOf } from '../../sources/dataforseo/ask-dataforseo.ts';
import type { Fate } from '../fates.ts';
import { serviceOf } from '../paid-services.ts';
import { heldTaskId, isUnsettled, saveFates, tagOf } from '../save-fates.ts';
import { LISTED_MS, type ListedTasks, listTasksOf } from './list-tasks.ts';

/** A request that was cut off may still be on its way through the provider. */
const ARRIVES_WITHIN_MS = 15 * MINUTE_MS;
/** Queued tasks take up to 45 minutes, and a day on a bad one. */
const DONE_WITHIN_MS = DAY_MS;
const READY_MS = 2.5 * DAY_MS;
/** By then even a late one is no longer named among what is ready. */
const NAMED_MS = DONE_WITHIN_MS + 3 * DAY_MS;
const MOST_READY = 1_000;
const NEVER_CAME: Fate = { is: 'refused', micros: 0, why: 'DataForSEO never got this request.' };
const NEVER_LEFT: Fate = { is: 'refused', micros: 0, why: 'Nothing was sent: the run was cut short before.' };

type Stores = Pick<ServiceContext['stores'], 'control' | 'dfs'>;

const readyTask = z.object({ id: z.string(), tag: z.string().nullish() });

/**
 * Asks the provider what became of the requests whose answers never came back, and settles them. A task that it did
 * take on is collected like any other, and one that it never got can be sent again. It costs nothing.
 */
export async function findLostAnswers(
  service: ServiceContext,
  login: DataForSeoLogin,
  signal: AbortSignal,
): Promise<void> {
  const { stores } = service;
  const { dfs } = stores;
  const running = new Set(service.jobs.active().map(({ state, id }) => (state === 'running' ? id : null)));
  const open = listOpenDispatchIntents(dfs).filter(({ job_id }) => job_id === null || !running.has(job_id));
  const { true: unsent = [], false: lost = [] } = Object.groupBy(open, (intent) =>
    hasNeverLeft(intent) ? 'true' : 'false',
  );
  for (const { intent_id: intentId } of unsent) {
    const entries = listIntentEntries(dfs, intentId);
    saveFates(dfs, intentId, new Map(entries.map((entry) => [entry.entry_index, NEVER_LEFT])), 'look-up');
  }
  const { true: ours = [], false: others = [] } = Object.groupBy(lost, (intent) =>
    isKnownTo(login, intent) ? 'true' : 'false',
  );
  for (const intent of others) if (ageOf(stores, intent) >= LISTED_MS) giveUp(dfs, intent);
  for await (const { intents, listed } of listTasksOf(service, login, ours, signal)) {
    for (const intent of intents) settleBy(listed, intent, stores);
    if (!listed.isWhole) await findAmongReady(service, login, signal, intents, listed);
  }
}

/** Whose account pays is written down before a request leaves. */
function hasNeverLeft({ state, context_json }: DispatchIntentRow): boolean {
  return state !== 'dispatched' && accountIn(context_json) === undefined;
}

/** What another account bought is missing from this one's lists, and that says nothing. */
function isKnownTo(login: DataForSeoLogin, { context_json }: DispatchIntentRow): boolean {
  const account = accountIn(context_json);
  return account === undefined || account === accountOf(login);
}

function accountIn(contextJson: string): string | undefined {
  return (parseJson(contextJson) as { account?: string }).account;
}

/** While the clock may be wrong nobody knows it, so nothing follows from it. */
function ageOf({ control }: Pick<Stores, 'control'>, { updated_at: sentAt }: DispatchIntentRow): number {
  return hasClockJumped(control) ? 0 : Date.now() - Date.parse(sentAt);
}

function settleBy({ byTag, isWhole }: ListedTasks, intent: DispatchIntentRow, stores: Stores): void {
  const { dfs } = stores;
  const { intent_id: intentId } = intent;
  const age = ageOf(stores, intent);
  const fates = new Map<number, Fate>();
  for (const entry of listIntentEntries(dfs, intentId).filter(isUnsettled)) {
    const task = byTag.get(tagOf(intentId, entry.entry_index));
    if (task) {
      const micros = chargeOf(task.cost) ?? entry.estimated_micros;
      fates.set(entry.entry_index, { is: 'bought', taskId: task.id, micros });
    } else if (isWhole && age > ARRIVES_WITHIN_MS && age < LISTED_MS) {
      fates.set(entry.entry_index, NEVER_CAME);
    }
  }
  if (fates.size > 0) saveFates(dfs, intentId, fates, 'look-up');
  else if (age >= LISTED_MS) giveUp(dfs, intent);
  // The clock has been set right since it was sent, which therefore counts from now.
  else if (age < 0) saveFates(dfs, intentId, new Map(), 'look-up');
}

/**
 * Where the provider doesn't list what it took on, it still lists what is ready and wasn't fetched, for three days. That
 * tells no charge, so a task found there is taken to have cost its estimate.
 */
async function findAmongReady(
  { http, stores }: ServiceContext,
  login: DataForSeoLogin,
  signal: AbortSignal,
  intents: readonly DispatchIntentRow[],
  { isThere: isListThere }: ListedTasks,
): Promise<void> {
  const { dfs } = stores;
  const queued = intents.filter(({ mode }) => mode === 'queued');
  for (const [namespace, ofOne] of Map.groupBy(queued, (intent) => intent.namespace)) {
    const path = `${serviceOf(namespace)!.path}/tasks_ready`;
    const { tasks } = await askDataForSeo(http, login, path, { signal });
    const rows = z
      .array(readyTask)
      .safeParse(tasks[0]?.status_code === DFS_STATUS.OK ? (tasks[0].result ?? []) : null);
    if (!rows.success) continue;
    const byTag = new Map(rows.data.map(({ tag, id }) => [tag, id]));
    for (const intent of ofOne) {
      const { intent_id: intentId } = intent;
      const age = ageOf(stores, intent);
      const isMissing = rows.data.length < MOST_READY && age > DONE_WITHIN_MS && age < READY_MS;
      const fates = new Map<number, Fate>();
      for (const entry of listIntentEntries(dfs, intentId).filter(isUnsettled)) {
        const { entry_index: index, estimated_micros: micros } = entry;
        const taskId = byTag.get(tagOf(intentId, index));
        if (taskId) fates.set(index, { is: 'bought', taskId, micros });
        else if (isMissing) fates.set(index, NEVER_CAME);
      }
      if (fates.size > 0) saveFates(dfs, intentId, fates, 'look-up');
      else if (!isListThere && age > NAMED_MS) giveUp(dfs, intent);
    }
  }
}

/** Nobody can tell any more. The money goes on counting until the owner clears it. */
export function giveUp(dfs: DfsStore, { intent_id: intentId }: DispatchIntentRow): void {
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
