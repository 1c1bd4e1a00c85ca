import type { Notices } from '../../acts/notices.ts';
import { invoke } from '../../bridge/invoke.ts';
import { followJob } from '../../jobs/follow-job.ts';
import { jobNumber } from '../../jobs/job-result.ts';
import { jobProblem } from '../../jobs/job-words.ts';
import { nullText } from '../format/figures.ts';

/** Fetches the bought results that wait at the provider, which costs nothing, and tells how many there were. */
export async function collectFinished(siteUid: string, notices: Notices, price = 'US$0'): Promise<void> {
  const { job } = await invoke('runs.dfs', {
    siteUid,
    command: 'collect_pending',
    mode: 'queued',
    dryRun: false,
  });
  if (!job) return;
  notices.tell('Collecting pending receipts (US$0)…', { tone: 'data' });
  const ended = await followJob(job.id);
  const problem = jobProblem(ended);
  if (problem) throw new Error(problem);
  notices.tell(`Collected ${nullText(jobNumber(ended, 'collectedTasks'))} pending receipt(s) (${price}).`);
}
