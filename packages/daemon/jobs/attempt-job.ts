import { type JobEnd, saveCursor, saveSignOfLife } from '#engine/storage/control/jobs.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { endIfLost } from '../end-if-lost.ts';
import type { ServiceContext } from '../service-context.ts';
import { settleClock } from '../sure-clock.ts';
import { type JobFunction, type JobHelpers, JobPause } from './job.ts';
import type { RunningJob } from './running-job.ts';
import type { Turns } from './turns.ts';

/** Runs a job's function once. Answers how it ended, or null when the service's own end cut it short. */
export async function attemptJob(
  job: RunningJob,
  run: JobFunction,
  service: ServiceContext,
  siteTurns: Turns,
): Promise<JobEnd | null> {
  try {
    // Whatever it does by age should go by a clock that is known to be right.
    await settleClock(service);
    const result = await run(JSON.parse(job.row.params_json) as never, helpersOf(job, service, siteTurns));
    return { state: 'succeeded', result: JSON.stringify(result) };
  } catch (error) {
    // Whatever a job throws after it was asked to end comes of that. A stopping service breaks off requests before it asks.
    if (job.askedToEnd === 'service_stops' || service.stopping.aborted) return null;
    if (job.askedToEnd === 'cancelled') return { state: 'cancelled' };
    if (await endIfLost(service)) return null;
    return error instanceof JobPause ? paused(error) : failed(error, job, service);
  }
}

function helpersOf(job: RunningJob, service: ServiceContext, siteTurns: Turns): JobHelpers {
  const { id, cursor_json, site_uid } = job.row;
  const safePoint = () => job.signal.throwIfAborted();
  return {
    service,
    jobId: id,
    cursor: cursor_json === null ? null : JSON.parse(cursor_json),
    signal: job.signal,
    progress(progress) {
      const { done: before } = job.progress;
      job.report(progress);
      // Saved at once: should the service end now, a job that had got somewhere isn't taken for the cause.
      if (!before && job.progress.done) saveSignOfLife(service.stores.control, id, job.progress, isoUtcNow());
    },
    safePoint,
    saveCursor: (cursor) => saveCursor(service.stores.control, id, cursor),
    onSite(siteUid, work) {
      if (siteUid === site_uid) return work();
      return siteTurns.take({ [siteUid]: 1 }, () => {
        safePoint();
        return service.events.concerning(siteUid, work);
      });
    },
  };
}

function paused({ code, message, reason, resumeAfter }: JobPause): JobEnd {
  const result = { paused: true, pauseReason: reason, resumeAfter: isoUtcNow(resumeAfter) };
  return { state: 'interrupted', result: JSON.stringify(result), error: { code, message } };
}

function failed(thrown: unknown, { row }: RunningJob, { log }: ServiceContext): JobEnd {
  const { error } = toPlainAppError(thrown).toEnvelope();
  if (error.code === 'internal') log.error(`The job ${row.kind} (${row.id}) failed.`, thrown);
  else log.warn(`The job ${row.kind} (${row.id}) failed: ${error.message}`);
  return { state: 'failed', error };
}
