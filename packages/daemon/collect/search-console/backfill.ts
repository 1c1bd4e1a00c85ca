import { finishCollectionRun, startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import type { GscBackfillResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import { type JobHelpers, JobPause } from '../../jobs/job.ts';
import { missingFor } from '../../missing/missing.ts';
import { type Before, collectHistory } from './collect-history.ts';
import { isPassing } from './fetch-days.ts';

export interface BackfillPayload {
  siteUid: string;
  months: number;
}

interface Cursor {
  runId: number;
  before: Before | null;
}

/** Google may be out of order, or this computer offline, for a while. */
const TRY_AGAIN_MS = 15 * MINUTE_MS;

/** The job that loads a site's search history. However often it is cut short, it is one collection run. */
export async function backfillSearches(
  { siteUid, months }: BackfillPayload,
  helpers: JobHelpers,
): Promise<GscBackfillResult> {
  const { workspace } = helpers.service.stores;
  const start = (): Cursor => ({
    runId: startCollectionRun(workspace, { siteUid, runKind: 'gsc_backfill' }).id,
    before: null,
  });
  const { runId, before } = (helpers.cursor as Cursor | null) ?? start();
  const keep = (before: Before | null) => helpers.saveCursor({ runId, before } satisfies Cursor);
  keep(before);
  try {
    const safePoint = () => {
      helpers.safePoint();
      giveWay(siteUid, helpers);
    };
    const history = await collectHistory(siteUid, months, before, keep, { ...helpers, safePoint });
    finishCollectionRun(workspace, runId, { status: history.outcome, summary: history });
    return { runId, ...history };
  } catch (thrown) {
    const error = isPassing(thrown) ? pauseFor(thrown, new Date()) : thrown;
    const goesOn = error instanceof JobPause || helpers.signal.aborted;
    const summary = { missing: [missingFor(error)] };
    finishCollectionRun(workspace, runId, { status: goesOn ? 'partial' : 'failed', summary });
    throw error;
  }
}

/** Nobody waits for what is loaded unasked, as somebody may for a crawl or a snapshot, which wait for the site. */
function giveWay(siteUid: string, { service: { jobs }, jobId }: JobHelpers): void {
  const isInTheWay = jobs.active(siteUid).some(({ state }) => state === 'queued');
  if (isInTheWay && jobs.get(jobId).actor === 'scheduler') {
    throw new JobPause('rate', new Date(), 'Other work on this site is done first.');
  }
}

function pauseFor({ message, details }: AppError, now: Date): JobPause {
  return new JobPause('rate', new Date(now.getTime() + TRY_AGAIN_MS), message, details);
}
