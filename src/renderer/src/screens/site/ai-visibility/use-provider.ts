import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { nullText } from '../../../components/format/figures.ts';
import { followJob } from '../../../jobs/follow-job.ts';
import { jobNumber } from '../../../jobs/job-result.ts';
import { jobProblem } from '../../../jobs/job-words.ts';

export const PROVIDER_FAILED = 'DataForSEO operation failed.';

/** One thing at a time is asked of the provider: a price, or the results that wait there. */
export function useProvider(siteUid: string) {
  const notices = useNotices();
  const { run, isBusy } = useAct(PROVIDER_FAILED, { on: `provider ${siteUid}` });

  /** Costs nothing. */
  const collect = () =>
    run(async () => {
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
      const count = nullText(jobNumber(ended, 'collectedTasks'));
      notices.tell(`Collected ${count} pending receipt(s) (US$0).`);
    });
  return { run, collect, isBusy };
}
