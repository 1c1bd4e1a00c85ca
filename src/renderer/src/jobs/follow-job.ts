import type { AppJob } from '#bridge/records/app-job.ts';
import { announce } from '../announce/announce.ts';
import { invoke } from '../bridge/invoke.ts';
import { jobAnnouncement } from './job-words.ts';

/** One wait. The service answers sooner when the job ends. */
const WAIT_MS = 25_000;

/**
 * Follows a job to its end, whatever that is (`jobProblem` words it), and says it to screen readers. `onUpdate` hears
 * every state. A call that fails ends the following; the job goes on.
 */
export async function followJob(jobId: string, onUpdate?: (job: AppJob) => void): Promise<AppJob> {
  for (;;) {
    const { job } = await invoke('jobs.wait', { jobId, timeoutMs: WAIT_MS });
    onUpdate?.(job);
    if (!job.terminal) continue;
    const { text, politeness } = jobAnnouncement(job);
    announce(text, politeness);
    return job;
  }
}
