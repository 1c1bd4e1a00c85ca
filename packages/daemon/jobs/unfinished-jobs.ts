import { RESTORED_FROM_CONFIG_KEY } from '#engine/daemon/inspect-stores.ts';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import type { JobRow } from '#engine/storage/control/jobs.ts';
import { all } from '#engine/storage/query.ts';

export interface UnfinishedJob extends JobRow {
  /** When work of this kind last succeeded, on the same site. */
  last_success_at: string | null;
}

/**
 * The latest job of each kind and site, where that hasn't succeeded: it failed, was cut short or is under way. The
 * latest is the one added last, since a clock that was ahead gave earlier ones later times. A restored workspace has
 * the job that made its own backup as cut short, though that came to a good end.
 */
export function listUnfinishedJobs({ db }: ControlStore): UnfinishedJob[] {
  return all(
    db,
    `SELECT job.*, (
       SELECT max(finished_at) FROM jobs AS earlier
       WHERE earlier.site_uid IS job.site_uid AND earlier.kind = job.kind AND earlier.state = 'succeeded'
     ) AS last_success_at
     FROM jobs AS job
     WHERE state <> 'succeeded' AND rowid IN (
       SELECT max(rowid) FROM jobs WHERE state <> 'cancelled' GROUP BY site_uid, kind
     ) AND NOT EXISTS (
       SELECT 1 FROM service_config
       WHERE key = :restoredFrom AND value ->> '$.restoredAt' = job.finished_at
         AND job.kind IN ('backup_export', 'backup_nightly')
     )`,
    { restoredFrom: RESTORED_FROM_CONFIG_KEY },
  );
}
