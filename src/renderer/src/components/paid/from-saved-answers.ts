import type { AppJob } from '#bridge/records/app-job.ts';
import { jobNumber } from '../../jobs/job-result.ts';

/** What to say of a run that sent nothing, since all of it had been bought before; null for any other. */
export function fromSavedAnswers(what: string, job: Pick<AppJob, 'result'>): string | null {
  return jobNumber(job, 'cacheMisses') === 0
    ? `${what}: saved answers were used, nothing was charged.`
    : null;
}
