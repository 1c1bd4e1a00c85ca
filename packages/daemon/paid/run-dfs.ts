import { tagKeywords } from '#engine/storage/spend/keyword-metrics.ts';
import { listPendingTasks } from '#engine/storage/spend/pending-tasks.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { refuseDirectPaidRun } from '#shared/refuse-direct-paid-run.ts';
import type { ServiceContext } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { requireToday } from '../sure-clock.ts';
import { knownFigures } from './known-figures.ts';
import { dfsPayload, keywordsAsked } from './price/dfs-payload.ts';
import { pricedRun } from './price/priced-run.ts';
import { readAccount } from './read-account.ts';
import { requireDataForSeoLogin } from './require-dataforseo-login.ts';
import { runResult } from './run-result.ts';

type Asked = DaemonInput<'runs.dfs'>;
type Answer = DaemonOutput<'runs.dfs'>;

/** Tells what a paid check costs, or does one of the two things that cost nothing. */
export async function runDfs(service: ServiceContext, asked: Asked, actor: string): Promise<Answer> {
  if (asked.action === 'collect_pending') return collectPending(service, asked, actor);
  if (asked.action === 'user_data') return accountData(service, asked);
  if (asked.dryRun === false) refuseDirectPaidRun('A DataForSEO run');
  // Saved answers that are too old by now would count as free.
  await requireToday(service);
  const site = requireSite(service.stores.workspace, asked);
  // Neither changes what is sent.
  const { async: _async, idempotencyKey: _key, dryRun: _dryRun, ...kept } = asked;
  const payload = dfsPayload(service, site, kept);
  let known = payload;
  if (payload.kind === 'keywords') {
    // They stay for this site, should the one that they were bought for be removed.
    const { known: keywords } = keywordsAsked(service.stores, site, kept);
    tagKeywords(service.stores.dfs, site.site_uid, keywords, payload);
    known = { ...payload, keywords };
  }
  const run = { method: 'runs.dfs', site, payload, asked: kept } as const;
  return pricedRun(service, asked.action, run, knownFigures(service, site, known));
}

async function collectPending(service: ServiceContext, asked: Asked, actor: string): Promise<Answer> {
  const { dryRun, idempotencyKey, async: isAsync } = asked;
  if (dryRun) {
    const waitingTasks = listPendingTasks(service.stores.dfs).length;
    const details = { waitingTasks };
    return free(runResult(service, { dryRun, action: 'collect_pending', mode: 'queued', details }));
  }
  await requireDataForSeoLogin(service);
  const started = service.jobs.start('dfs_collect', { payload: {}, actor, idempotencyKey });
  return isAsync ? started : service.jobs.finished(started);
}

/** The account's balance, and the prices that it has been given. */
async function accountData(service: ServiceContext, { dryRun = false }: Asked): Promise<Answer> {
  const login = await requireDataForSeoLogin(service);
  const details = { ...(await readAccount(service, login, service.stopping)) };
  return free(runResult(service, { dryRun, action: 'user_data', mode: 'live', details }));
}

function free(result: NonNullable<Answer['result']>): Answer {
  return { job: null, deduplicated: false, result };
}
