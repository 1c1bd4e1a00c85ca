import type { DispatchMode } from '#engine/storage/spend/dispatch-intents.ts';
import {
  LIVE_HOLD_DAYS,
  markIntentDispatched,
  markIntentSent,
  recordDispatchIntent,
  releaseDispatchIntent,
} from '#engine/storage/spend/dispatch-intents.ts';
import {
  type IntentEntryRow,
  listIntentEntries,
  setIntentEntryOutcome,
} from '#engine/storage/spend/intent-entries.ts';
import {
  assertNotAmbiguous,
  markPendingStatus,
  savePendingTask,
} from '#engine/storage/spend/pending-tasks.ts';
import { reserveSpend } from '#engine/storage/spend/reserve-spend.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { AppError, SpendCapError } from '#shared/errors/app-error.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { sumOf } from '#shared/sum.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { accountOf, type DataForSeoLogin } from '../../auth/dataforseo-login.ts';
import type { JobHelpers } from '../../jobs/job.ts';
import { pause } from '../../jobs/pause.ts';
import type { Stored } from '../../service-context.ts';
import { askDataForSeo } from '../../sources/dataforseo/ask-dataforseo.ts';
import { HttpFailure } from '../../sources/http/http-failure.ts';
import type { BoughtBatch } from '../../visibility/bought-batches.ts';
import { type Fate, fatesIn } from '../fates.ts';
import { endpointOf, PAID_SERVICES, type SoldNamespace } from '../paid-services.ts';
import type { PaidPlan, PaidTask } from '../price/plan-tasks.ts';
import { isBought } from '../price/price-of.ts';
import { heldTaskId, RESULT_DAYS, saveFates, tagOf } from '../save-fates.ts';
import { capsFor, goesOverCaps } from '../spend-caps.ts';

/** One request to the provider, with its money set aside. */
export interface Purchase {
  intentId: string;
  namespace: SoldNamespace;
  mode: DispatchMode;
  endpoint: string;
  tasks: PaidTask[];
}

export interface Reserved {
  purchases: Purchase[];
  /** The requests that only note what was bought before. */
  notedIds: string[];
}

export interface RunToPay {
  jobId: string;
  site: SiteRow;
  plan: PaidPlan;
  /** What the owner agreed to. */
  agreedMicros: number;
}

/** The provider takes so many tasks at once, and a live one only by itself. */
const MOST_TASKS = { queued: 100, live: 1 };
const TRY_AGAIN_MS = 5_000;
/** With the pauses between them, an hour in all. */
const MOST_TRIES = 720;

/**
 * Writes down everything that a run is about to send, and sets the money for all of it aside: all in one transaction,
 * or nothing. Tasks that were bought before are only noted, so that this run has their results too.
 */
export function reservePurchases({ stores }: Stored, run: RunToPay): Reserved {
  const { dfs } = stores;
  const { site, plan, agreedMicros } = run;
  const outcome = joinWrites(dfs.db, () => {
    const { true: bought = [], false: toBuy = [] } = Object.groupBy(plan.tasks, (task) =>
      isBought(stores, task) ? 'true' : 'false',
    );
    for (const { cacheKey, sampleIndex } of toBuy) assertNotAmbiguous(dfs, cacheKey, sampleIndex);
    const neededMicros = estimateOf(toBuy);
    if (neededMicros > agreedMicros) throw costsMore();
    // Samples are stored without it, so each request of the batch carries it.
    const context = plan.batch
      ? ({ ...plan.batch, batchId: `batch_${uuidv7()}`, cacheHits: bought.length } satisfies BoughtBatch)
      : {};
    const caps = capsFor({ stores }, site, neededMicros);
    const purchases: Purchase[] = [];
    const groups = byNamespace(toBuy).flatMap((tasks) => inGroups(tasks, MOST_TASKS[plan.mode]));
    for (const tasks of groups) {
      const purchase = recordPurchase({ stores }, run, tasks, context);
      const runSpentMicros = sumOf(purchases, (earlier) => estimateOf(earlier.tasks));
      purchases.push(purchase);
      try {
        reserveSpend(dfs, {
          intentId: purchase.intentId,
          siteUid: site.site_uid,
          command: PAID_SERVICES[purchase.namespace].action,
          endpoint: purchase.endpoint,
          estimatedMicros: estimateOf(tasks),
          dailyCapMicros: caps.dailyCapMicros,
          runCapMicros: caps.runCapMicros,
          runSpentMicros,
          monthlySiteCapMicros: caps.siteMonthlyCapMicros,
        });
      } catch (error) {
        if (!(error instanceof SpendCapError)) throw error;
        for (const { intentId } of purchases) {
          releaseDispatchIntent(dfs, intentId, 'Nothing was sent: the run would have gone over a spend cap.');
        }
        return goesOverCaps(caps.exceeds, neededMicros);
      }
    }
    const notedIds = byNamespace(bought).map((tasks) => noteBought({ stores }, run, tasks, context));
    for (const purchase of purchases) holdTasks({ stores }, run, purchase);
    return { purchases, notedIds };
  });
  // Thrown only now, so that the refusal stays in the ledger.
  if (outcome instanceof SpendCapError) throw outcome;
  return outcome;
}

/** Sends one request, once, and writes down what came of it. */
export async function sendPurchase(
  helpers: JobHelpers,
  login: DataForSeoLogin,
  { intentId, mode, endpoint, tasks }: Purchase,
): Promise<Fate[]> {
  const { http, stores } = helpers.service;
  const tags = tasks.map((_task, index) => tagOf(intentId, index));
  const post = tasks.map(({ params }, index) => ({ ...params, tag: tags[index] }));
  let fates: Fate[];
  markIntentSent(stores.dfs, intentId, accountOf(login));
  try {
    // Nothing breaks this off: what has left is paid for, and its answer is wanted.
    fates = fatesIn(await askDataForSeo(http, login, endpoint, { post }), tags, mode);
  } catch (error) {
    if (!(error instanceof HttpFailure)) throw error;
    const { message: why, neverLeft } = error;
    fates = tags.map(() =>
      neverLeft ? { is: 'refused', micros: 0, why, problem: error } : { is: 'unknown', why },
    );
  }
  const save = () => saveFates(stores.dfs, intentId, new Map(fates.entries()), 'answer');
  if (mode === 'live') await onceThereIsRoom(save, helpers);
  else save();
  return fates;
}

/** The provider keeps no live answers, so what was paid for is held here while the drive is full. */
async function onceThereIsRoom(save: () => void, { service, signal, progress }: JobHelpers): Promise<void> {
  for (let tries = 0; ; tries += 1) {
    try {
      return save();
    } catch (error) {
      if (toPlainAppError(error).code !== 'storage_unavailable' || tries === MOST_TRIES) throw error;
      progress({ label: 'Waiting for room on the drive' });
      await pause(service.clock, TRY_AGAIN_MS, signal);
    }
  }
}

/** Gives back the money for requests that were never sent. */
export function releasePurchases({ stores }: Stored, purchases: readonly Purchase[]): void {
  const { dfs } = stores;
  const note = 'Nothing was sent: the run ended before.';
  joinWrites(dfs.db, () => {
    for (const { intentId, tasks } of purchases) {
      releaseDispatchIntent(dfs, intentId, note);
      for (const { cacheKey, sampleIndex } of tasks) {
        markPendingStatus(dfs, cacheKey, sampleIndex, 'failed', { lastError: note });
      }
    }
  });
}

/**
 * Where the provider has taken on nothing of a batch, what was known before is no batch either: it could be compared with
 * no other, and would stand before the last whole one.
 */
export function dropNotedAlone({ stores }: Stored, { purchases, notedIds }: Reserved): void {
  const { dfs } = stores;
  const isRefused = ({ outcome }: IntentEntryRow) => outcome === 'rejected' || outcome === 'released';
  const entriesOf = (intentId: string) => listIntentEntries(dfs, intentId);
  joinWrites(dfs.db, () => {
    if (purchases.length === 0 || !purchases.flatMap((each) => entriesOf(each.intentId)).every(isRefused))
      return;
    for (const { intent_id, entry_index } of notedIds.flatMap(entriesOf)) {
      setIntentEntryOutcome(dfs, intent_id, entry_index, 'released');
    }
  });
}

function recordPurchase({ stores }: Stored, run: RunToPay, tasks: PaidTask[], context: object): Purchase {
  const { mode } = run.plan;
  const { namespace } = tasks[0]!;
  const service = PAID_SERVICES[namespace];
  const intentId = `intent_${uuidv7()}`;
  const purchase = { intentId, namespace, mode, endpoint: endpointOf(service, mode), tasks };
  recordDispatchIntent(stores.dfs, {
    jobId: run.jobId,
    context,
    action: service.action,
    intent: {
      intentId,
      siteUid: run.site.site_uid,
      namespace,
      mode,
      endpoint: purchase.endpoint,
      estimatedMicros: estimateOf(tasks),
      entries: tasks.map(({ cacheKey, sampleIndex, estimatedMicros }) => ({
        cacheKey,
        sampleIndex,
        estimatedMicros,
      })),
    },
    entryContexts: tasks.map(({ context }) => context),
  });
  return purchase;
}

/** A request that is never sent: its tasks were paid for by an earlier one. */
function noteBought({ stores }: Stored, run: RunToPay, bought: PaidTask[], context: object): string {
  const free = bought.map((task) => ({ ...task, estimatedMicros: 0 }));
  const { intentId } = recordPurchase({ stores }, run, free, context);
  markIntentDispatched(stores.dfs, intentId, {
    actualMicros: 0,
    entryOutcomes: bought.map(() => 'submitted'),
    note: 'Bought before.',
  });
  return intentId;
}

/** Until the provider has answered, each task counts as one that it may have taken on. */
function holdTasks({ stores }: Stored, { site, plan }: RunToPay, purchase: Purchase): void {
  const { path, keptDays } = PAID_SERVICES[purchase.namespace];
  const isLive = plan.mode === 'live';
  purchase.tasks.forEach(({ cacheKey, sampleIndex, params, estimatedMicros }, index) => {
    savePendingTask(stores.dfs, {
      cacheKey,
      sampleIndex,
      siteUid: site.site_uid,
      namespace: purchase.namespace,
      taskId: heldTaskId(purchase.intentId, index),
      endpointPost: purchase.endpoint,
      endpointGet: isLive ? '' : `${path}/task_get/advanced`,
      paramsJson: JSON.stringify(params),
      receiptTtlDays: isLive ? LIVE_HOLD_DAYS : RESULT_DAYS,
      estimatedMicros,
      status: 'ambiguous',
      ttlDays: keptDays,
    });
  });
}

function estimateOf(tasks: readonly PaidTask[]): number {
  return sumOf(tasks, ({ estimatedMicros }) => estimatedMicros);
}

/** What is sold in different places can't share a request. */
function byNamespace(tasks: readonly PaidTask[]): PaidTask[][] {
  return [...Map.groupBy(tasks, ({ namespace }) => namespace).values()];
}

function inGroups<Item>(items: readonly Item[], size: number): Item[][] {
  return Array.from({ length: Math.ceil(items.length / size) }, (_, index) =>
    items.slice(index * size, (index + 1) * size),
  );
}

function costsMore(): AppError {
  return new AppError(
    'conflict',
    'The run would cost more by now than its price preview said, so nothing was sent.',
    { reason: 'preview_changed' },
    'Price the run again, then confirm the new price.',
  );
}
