import { expiryAfter } from '#dfs/expiry.ts';
import { DFS_STATUS } from '#dfs/task-status.ts';
import { RESTORED_FROM_CONFIG_KEY } from '#engine/daemon/inspect-stores.ts';
import { getConfig } from '#engine/storage/control/service-config.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import { listOpenDispatchIntents } from '#engine/storage/spend/dispatch-intents.ts';
import { listMaterialisableEntries } from '#engine/storage/spend/intent-entries.ts';
import {
  listPendingTasks,
  markPendingStatus,
  type PendingTaskRow,
} from '#engine/storage/spend/pending-tasks.ts';
import { listOrphanReservations } from '#engine/storage/spend/spend-estimates.ts';
import { markLedgerEstimate, type SpendLedgerRow } from '#engine/storage/spend/spend-ledger.ts';
import type { DfsRunResult } from '#shared/daemon-registry/outputs/dfs-runs.ts';
import { DFS_COLLECT_NEXT_STEP } from '#shared/dfs-collect-next-step.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DataForSeoLogin } from '../../auth/dataforseo-login.ts';
import { readDataForSeoLogin } from '../../auth/dataforseo-login.ts';
import { onceOnline } from '../../collect/once-online.ts';
import type { DueTask } from '../../jobs/due-task.ts';
import type { JobHelpers } from '../../jobs/job.ts';
import { everyMinutes } from '../../jobs/schedules.ts';
import type { ServiceContext } from '../../service-context.ts';
import { accountProblem, askDataForSeo } from '../../sources/dataforseo/ask-dataforseo.ts';
import { HttpFailure } from '../../sources/http/http-failure.ts';
import { isWaiting, wordsOf } from '../fates.ts';
import { areOwnPricesCurrent } from '../price/prices.ts';
import { learnPrices } from '../read-account.ts';
import { requireDataForSeoLogin } from '../require-dataforseo-login.ts';
import { storeResults } from '../results/store-results.ts';
import { tellLostResults } from '../results/tell-lost-results.ts';
import { runResult } from '../run-result.ts';
import { saveResult } from '../save-fates.ts';
import { correctCharges, listUnsureCharges } from './correct-charges.ts';
import { findLostAnswers } from './find-lost-answers.ts';
import { writeOwedPitches } from './owed-pitches.ts';

/** After so many failures it is time to see whether the provider answers anything at all. */
const DOUBTFUL_FAILURES = 3;
/** The task was bought with another account's login. */
const NOT_OURS = 40001;
/** The provider no longer has the result. */
const GONE = [40401, 40403];

/** Fetches what was bought and is ready, before the provider lets go of it. */
export const collectPaidResults: DueTask = {
  name: 'collect_paid_results',
  goesOnInDoubt: true,
  isDue(lastDone, { stores: { dfs, control } }) {
    if (!isAnythingOpen(dfs)) return false;
    // A restored copy may lack results that its backup already took for stored.
    const { restoredAt } = safeJsonObject(getConfig(control, RESTORED_FROM_CONFIG_KEY));
    if (lastDone && typeof restoredAt === 'string' && lastDone < new Date(restoredAt)) return true;
    const newest = listPendingTasks(dfs).at(-1)?.submitted_at;
    const isFresh = newest !== undefined && Date.now() - Date.parse(newest) < 2 * HOUR_MS;
    return everyMinutes(isFresh ? 5 : 60)(lastDone);
  },
  run: (helpers) =>
    onceOnline(helpers, async () => {
      const { service } = helpers;
      // Without a login each look would only add another failed job.
      if (await readDataForSeoLogin(service.secrets)) {
        service.jobs.start('dfs_collect', { payload: {}, actor: 'scheduler' });
      } else {
        // What has come already needs none, as in a copy that was restored on another computer.
        await storeResults(service);
      }
      return {};
    }),
};

/** The job that settles what is in doubt and collects what is ready. It never costs anything. */
export async function collectResults(_payload: object, helpers: JobHelpers): Promise<DfsRunResult> {
  const { service, signal, safePoint, progress } = helpers;
  const { dfs } = service.stores;
  const login = await requireDataForSeoLogin(service);
  let collectedTasks = 0;
  let observationsRecorded = 0;
  const failures: HttpFailure[] = [];
  if (!areOwnPricesCurrent(service.stores.control)) void learnPrices(service);
  // One answer that never comes through must not keep the others back until the provider lets go of them.
  const attempt = async (step: Promise<unknown>) => {
    try {
      return await step;
    } catch (error) {
      if (!(error instanceof HttpFailure)) throw error;
      if (failures.push(error) % DOUBTFUL_FAILURES === 0) {
        await askDataForSeo(service.http, login, 'appendix/user_data', { signal });
      }
      return false;
    }
  };
  try {
    holdOrphans(dfs);
    await attempt(findLostAnswers(service, login, signal));
    const waiting = listPendingTasks(dfs, ['submitted']);
    for (const [index, task] of waiting.entries()) {
      safePoint();
      progress({ done: index, total: waiting.length, label: 'Collecting paid results' });
      if (await attempt(collect(service, login, task, signal))) collectedTasks += 1;
    }
    await correctCharges(service, login, signal);
    if (failures[0]) throw failures[0];
  } catch (error) {
    if (!(error instanceof HttpFailure)) throw error;
    throw new AppError(error.code, error.message, error.details, DFS_COLLECT_NEXT_STEP);
  } finally {
    observationsRecorded = await storeResults(service);
    tellLostResults(service);
    await writeOwedPitches(service);
  }
  return runResult(service, {
    action: 'collect_pending',
    mode: 'queued',
    collectedTasks,
    observationsRecorded,
  });
}

/** Money set aside for a request that nothing is known of any more, as when its site was removed meanwhile. */
function listOrphans(dfs: DfsStore): SpendLedgerRow[] {
  return listOrphanReservations(dfs, isoUtcNow(new Date(dfs.nowFn().getTime() - HOUR_MS)));
}

/** From then on the owner sees it, and can stop counting it. */
function holdOrphans(dfs: DfsStore): void {
  for (const { id } of listOrphans(dfs)) {
    markLedgerEstimate(dfs, id, 'Estimate: nothing is known of this request any more.');
  }
}

/** Answers whether the task's result has been fetched now. */
async function collect(
  { http, stores: { dfs } }: ServiceContext,
  login: DataForSeoLogin,
  task: PendingTaskRow,
  signal: AbortSignal,
): Promise<boolean> {
  const path = `${task.endpoint_get}/${encodeURIComponent(task.task_id)}`;
  const { code, message, tasks } = await askDataForSeo(http, login, path, { signal });
  const answered = tasks[0];
  const status = answered?.status_code ?? code;
  const problem = accountProblem(code) ?? accountProblem(status);
  if (problem) throw problem;
  if (status === DFS_STATUS.OK || status === DFS_STATUS.NO_RESULTS) {
    // An answer without any task says nothing about this one.
    if (!answered) return false;
    saveResult(dfs, task, answered.result ?? [], task.actual_micros);
    return true;
  }
  const now = isoUtcNow(dfs.nowFn());
  // The owner may well go back to that login while the answer is still of use.
  const usefulUntil = expiryAfter(new Date(task.submitted_at), task.ttl_days);
  if (status === NOT_OURS && usefulUntil > now) return false;
  const isFinal = status >= 40_000 && status < 50_000 && !isWaiting(status);
  if (!isFinal && task.receipt_expires_at > now) return false;
  const lastError = wordsOf(status, answered?.status_message ?? message);
  markPendingStatus(
    dfs,
    task.cache_key,
    task.sample_index,
    !isFinal || GONE.includes(status) ? 'expired' : 'failed',
    {
      lastError,
    },
  );
  return false;
}

function isAnythingOpen(dfs: DfsStore): boolean {
  return (
    listPendingTasks(dfs).length > 0 ||
    listOpenDispatchIntents(dfs).length > 0 ||
    listMaterialisableEntries(dfs).length > 0 ||
    listUnsureCharges(dfs).length > 0 ||
    listOrphans(dfs).length > 0
  );
}
