import type { AppJob } from '#bridge/records/app-job.ts';
import { textsIn } from '#shared/texts-in.ts';
import { jobNumber } from './job-result.ts';

export interface BackupCheck {
  valid: boolean;
  /** Null when the job doesn't say. */
  blobCountVerified: number | null;
  /** Whether each store in the backup is whole, by its name. */
  dbIntegrity: Record<string, boolean>;
  errors: string[];
  /** What the owner should know of a backup that can be used */
  warnings: string[];
}

/** What a finished backup check or restore found. Nothing counts as passed that it doesn't say. */
export function readBackupCheck(job: Pick<AppJob, 'result'>): BackupCheck {
  const { valid, dbIntegrity, errors, warnings } = job.result ?? {};
  const stores = Object.entries(dbIntegrity ?? {});
  return {
    valid: valid === true,
    blobCountVerified: jobNumber(job, 'blobCountVerified'),
    dbIntegrity: Object.fromEntries(stores.filter(([, isWhole]) => typeof isWhole === 'boolean')),
    errors: textsIn(errors),
    warnings: textsIn(warnings),
  };
}
