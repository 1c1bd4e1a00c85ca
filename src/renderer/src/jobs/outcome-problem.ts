import type { AppJob } from '#bridge/records/app-job.ts';
import { ownEntry } from '#shared/own-entry.ts';
import { jobString } from './job-result.ts';
import { readBackupCheck } from './read-backup-check.ts';

type EndedJob = Pick<AppJob, 'kind' | 'result'>;

const CHECK = { invalid: 'The backup did not pass its check.' };

/** What a job's own summary owns up to, by the word in it */
const PROBLEMS: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  snapshot: { failed: 'The snapshot failed.', partial: 'Some checks could not finish.' },
  crawl: { failed: 'The site could not be read.', partial: 'Some of the site could not be checked.' },
  backup_nightly: { failed: 'The backup failed.', skipped: 'No backup was made.' },
  backup_verify: CHECK,
  backup_restore: CHECK,
  run_due: { partial: 'Some of the work failed.' },
};

/** What went wrong in a job that came to its end all the same: null when nothing did. */
export function outcomeProblem(job: EndedJob): string | null {
  const problem = ownEntry(ownEntry(PROBLEMS, job.kind) ?? {}, outcomeOf(job) ?? '');
  if (!problem) return null;
  const reason = jobString(job, 'reason');
  return reason ? `${problem} ${reason}` : problem;
}

function outcomeOf(job: EndedJob): string | null {
  switch (job.kind) {
    case 'backup_verify':
    case 'backup_restore':
      return readBackupCheck(job).valid ? 'valid' : 'invalid';
    case 'run_due': {
      const errors = job.result?.errors;
      return Array.isArray(errors) && errors.length > 0 ? 'partial' : 'ok';
    }
    case 'crawl':
      return jobString(job, 'status');
    default:
      return jobString(job, 'outcome');
  }
}
