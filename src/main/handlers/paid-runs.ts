/*
 * Turns bridge requests for paid checks into daemon calls and shapes the answers into flat
 * records. A daemon answer with a result is priced against the spend caps, while one without a
 * result must carry a job and comes back with null figures. Direct paid runs are refused before
 * the daemon is called, with the collection of pending results let through, so a new run starts
 * from the id of a confirmed preview. The cap check and the job check are exported because the
 * prospect handlers apply the same rules.
 */
import type { BridgeInput } from '#bridge/bridge-types.ts';
import type { DfsDryRun } from '#bridge/records/dfs-dry-run.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { DfsRunResult } from '#shared/daemon-registry/outputs/dfs-runs.ts';
import type { JobView } from '#shared/daemon-registry/outputs/jobs.ts';
import type { SpendHeadroom } from '#shared/daemon-registry/outputs/spend.ts';
import type { PaidPreviewCaps } from '#shared/daemon-registry/paid-preview.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { refuseDirectPaidRun } from '#shared/refuse-direct-paid-run.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';

type DfsCommand = BridgeInput<'runs.dfs'>['command'];

/**
 * Each command fixes its action and options here, so a caller can't combine a grid size with a
 * keyword run. The Record type makes the compiler ask for an entry when a command is added to the
 * bridge.
 */
const DFS_RUNS: Record<DfsCommand, Pick<DaemonInput<'runs.dfs'>, 'action' | 'loadAio' | 'gridSize'>> = {
  serp_aio: { action: 'serp', loadAio: true },
  maps_grid_5x5: { action: 'maps_grid', gridSize: 5 },
  maps_grid_7x7: { action: 'maps_grid', gridSize: 7 },
  keywords: { action: 'keywords' },
  collect_pending: { action: 'collect_pending' },
};

/** What isn't known of a batch before it has run */
const NO_BATCH_FIGURES = {
  batchId: null,
  promptCount: null,
  samplesPerPrompt: null,
  totalTasks: null,
  submittedTasks: null,
  cacheHits: null,
  estimatedMicros: null,
  actualMicros: null,
  costProofVerified: null,
  dailyRemainingMicros: null,
  runCapMicros: null,
  allowed: null,
  preview: null,
};

/** Paid checks are priced here, and started by nothing but the confirmation of a price. */
export function paidRunHandlers(daemon: Daemon) {
  return {
    'runs.dfs': async ({ siteUid, command, query, mode, dryRun }) => {
      // Collecting fetches what earlier runs left pending, so it may go ahead without a dry run.
      // The other commands must be dry runs to get past this line.
      if (!dryRun && command !== 'collect_pending') refuseDirectPaidRun('A DataForSEO run');
      const run = DFS_RUNS[command];
      // This holds for a dry run too, and an empty query counts as a missing one. It is checked
      // before the call, so the daemon isn't asked to price a grid without a query.
      if (run.action === 'maps_grid' && !query) {
        throw new AppError(
          'invalid_input',
          'Choose the search query to run the Maps grid for.',
          {},
          "Pick one of the site's tracked Maps queries, or type one.",
        );
      }
      // For keywords and collect_pending a query is left out of the call, even when the caller
      // sent one.
      const takesQuery = run.action === 'serp' || run.action === 'maps_grid';
      const { job, result } = await daemon.call('runs.dfs', {
        ...(siteUid && { siteUid }),
        ...run,
        ...(takesQuery && query && { queries: [query] }),
        mode,
        dryRun,
        // A collection can outlast a call. The window follows its job.
        ...(!dryRun && { async: true }),
      });
      // With a result the figures are known now. Without one the run has been queued, and a
      // missing job is then an error.
      return result
        ? pricedDfsRun(command, job, result)
        : queuedDfsRun(command, requireStartedJob(job, 'The DataForSEO run'));
    },
    'geoGrid.run': async (input) => {
      if (!input.dryRun) refuseDirectPaidRun('A Maps geo-grid sweep');
      // This name is for the answer alone. The daemon receives gridSize as it stands in the input.
      const command = input.gridSize === 5 ? 'maps_grid_5x5' : 'maps_grid_7x7';
      const { job, result } = await daemon.call('geoGrid.run', input);
      return result
        ? pricedDfsRun(command, job, result)
        : queuedDfsRun(command, requireStartedJob(job, 'The geo-grid sweep'));
    },
    'visibility.runBatch': async (input) => {
      const { dryRun, isCostProofRun, engines } = input;
      if (!dryRun) refuseDirectPaidRun('An AI visibility batch');
      const { job, result } = await daemon.call('visibility.runBatch', input);
      // A queued batch has no result to read from, so the engines and the cost-proof flag are
      // repeated from the request.
      if (!result) {
        return {
          dryRun: false,
          isCostProofRun,
          engines,
          job: requireStartedJob(job, 'The AI visibility batch'),
          ...NO_BATCH_FIGURES,
        };
      }
      // The headroom is taken out of the figures so that its two amounts can stand directly in the
      // answer, and an absent preview becomes null.
      const { headroom, preview = null, ...figures } = result;
      const { dailyRemainingMicros, runCapMicros } = headroom;
      const allowed = exceededCap(result.estimatedMicros, headroom) === null;
      return { ...figures, job, dailyRemainingMicros, runCapMicros, allowed, preview };
    },
    'paid.confirm': ({ previewId }) => daemon.call('paid.confirm', { previewId, async: true }),
  } satisfies Partial<AppHandlers>;
}

/**
 * For the branch in which the daemon gave no result. The text in what opens the message, as in
 * "The geo-grid sweep did not return a job."
 */
export function requireStartedJob(job: JobView | null, what: string): JobView {
  if (!job) throw new AppError('internal', `${what} did not return a job.`);
  return job;
}

/** In words, the cap that an estimate goes over */
export function exceededCap(
  micros: number,
  { runCapMicros, dailyRemainingMicros }: SpendHeadroom,
): string | null {
  // The run cap is tested first, and an amount equal to a cap still passes. With a run cap of 5000
  // and 3000 left for the day, 6000 goes over both and is told of the run cap, 4000 is told of the
  // daily one, and 3000 gives null.
  if (micros > runCapMicros) return 'Exceeds per-run spend cap.';
  return micros > dailyRemainingMicros ? 'Exceeds daily workspace spend cap.' : null;
}

/**
 * The flag and the reason come from one check, so an answer can't be allowed and carry a reason at
 * once.
 */
function pricedDfsRun(command: DfsCommand, job: JobView | null, result: DfsRunResult): DfsDryRun {
  const { estimatedMicros, headroom, preview = null } = result;
  const reason = exceededCap(estimatedMicros, headroom);
  return {
    dryRun: result.dryRun,
    command,
    job,
    estimatedMicros,
    cacheHits: result.cacheHits,
    cacheMisses: result.cacheMisses,
    dailyRemainingMicros: headroom.dailyRemainingMicros,
    monthlyRemainingMicros: preview && siteRemainder(preview.caps),
    allowed: reason === null,
    reason,
    runId: result.runId ?? null,
    collectedCount: result.collectedTasks,
    preview,
  };
}

/** The headroom knows only what all sites spent together. Below 0 once the site has spent more than it may. */
function siteRemainder({ siteMonthlyCapMicros, siteMonthSpentMicros }: PaidPreviewCaps): number | null {
  // Without a cap or a known spend there is nothing to subtract, so the remainder is unknown and
  // not 0. A cap of 20000 with 23000 spent gives -3000.
  if (siteMonthlyCapMicros === null || siteMonthSpentMicros === null) return null;
  return siteMonthlyCapMicros - siteMonthSpentMicros;
}

/** It has neither a price nor an outcome yet. */
function queuedDfsRun(command: DfsCommand, job: JobView): DfsDryRun {
  // The figures are null instead of 0, so that a queued run can't be mistaken for one that costs
  // nothing or found nothing.
  return {
    dryRun: false,
    command,
    job,
    estimatedMicros: null,
    cacheHits: null,
    cacheMisses: null,
    dailyRemainingMicros: null,
    monthlyRemainingMicros: null,
    allowed: null,
    reason: null,
    runId: null,
    collectedCount: null,
    preview: null,
  };
}
