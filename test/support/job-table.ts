import { jobKinds } from '#daemon/job-kinds.ts';
import type { JobFunction, JobTable } from '#daemon/jobs/job.ts';
import type { JobKind } from '#engine/storage/control/jobs.ts';

/** The service's kinds of jobs, some of them doing what a test wants. */
export function jobTable(functions: Partial<Record<JobKind, JobFunction>>): JobTable {
  const table: JobTable = jobKinds;
  const own = Object.entries(functions).map(([kind, run]) => [kind, { ...table[kind as JobKind], run }]);
  return { ...table, ...Object.fromEntries(own) };
}
