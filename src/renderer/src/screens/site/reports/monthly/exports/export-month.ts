import type { AppJob } from '#bridge/records/app-job.ts';
import { invoke } from '../../../../../bridge/invoke.ts';
import { followJob } from '../../../../../jobs/follow-job.ts';
import { jobNumber, jobString } from '../../../../../jobs/job-result.ts';
import { jobProblem } from '../../../../../jobs/job-words.ts';
import type { MonthExport } from '../report-desk.ts';

/** Has one month's reports of every client written into a new folder, and follows that to its end. */
export async function exportMonth(month: string, onStart: () => void): Promise<MonthExport> {
  const started = await invoke('reports.exportMonth', { month });
  onStart();
  const job = await followJob(started.job.id);
  const problem = jobProblem(job);
  const folder = jobString(job, 'folder');
  if (problem || !folder) throw new Error(problem ?? 'The monthly export finished without a folder.');
  return {
    folder,
    exported: jobNumber(job, 'exported'),
    skipped: jobNumber(job, 'skipped'),
    skippedSites: skippedSites(job),
  };
}

/** A job's summary may hold anything: what is no site is left out. */
function skippedSites({ result }: AppJob): MonthExport['skippedSites'] {
  const sites = result?.skippedSites;
  if (!Array.isArray(sites)) return [];
  return sites.flatMap((site) => {
    const { siteName, slug, detail } = Object(site) as Record<string, unknown>;
    const name = siteName || slug;
    return typeof name === 'string' && typeof detail === 'string' ? [{ name, detail }] : [];
  });
}
