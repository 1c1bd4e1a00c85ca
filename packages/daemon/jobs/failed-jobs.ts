import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { all } from '#engine/storage/query.ts';
import { isPaused, type JobRow } from './job-rows.ts';

/** The jobs of sites that failed or were cut short, and whose work nobody has taken up again since. */
export function listFailedSiteJobs({ db }: ControlStore): JobRow[] {
  const latest = all<JobRow>(
    db,
    `SELECT * FROM jobs WHERE id IN (
       SELECT max(id) FROM jobs WHERE site_uid IS NOT NULL AND state <> 'cancelled' GROUP BY site_uid, kind
     )`,
  );
  return latest.filter((job) => job.state === 'failed' || (job.state === 'interrupted' && !isPaused(job)));
}
