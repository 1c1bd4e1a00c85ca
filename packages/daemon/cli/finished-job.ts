import type { DaemonClient } from '#engine/socket/daemon-client.ts';
import type { JobView } from '#shared/daemon-registry/outputs/jobs.ts';
import { AppError } from '#shared/errors/app-error.ts';

const WAIT_MS = 25_000;

/** Waits for a job's end, however long it takes. */
export async function finishedJob(client: DaemonClient, started: JobView): Promise<JobView> {
  let job = started;
  while (!job.terminal) {
    const wait = { jobId: job.id, timeoutMs: WAIT_MS };
    job = (await client.call('jobs.wait', wait, 2 * WAIT_MS)).job;
  }
  if (job.state === 'succeeded') return job;
  throw jobFailure(job);
}

/** Why a job brought nothing, in its own words. */
export function jobFailure(job: JobView): AppError {
  const { code, message, next } = job.error ?? { code: 'conflict', message: `The job was ${job.state}.` };
  return new AppError(code, message, {}, next ?? undefined);
}
