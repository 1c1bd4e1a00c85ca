/*
 * Collects waiting results on request and tells the owner how it went. The hook passes the work to
 * `run` from useAct, which also gives the busy flag, while collectPending turns the answer into
 * one sentence or throws.
 */
import { useCallback } from 'react';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { nullText, plural } from '../../../components/format/figures.ts';
import { followJob } from '../../../jobs/follow-job.ts';
import { jobNumber } from '../../../jobs/job-result.ts';
import { jobProblem } from '../../../jobs/job-words.ts';

/** Fetches the paid results that are waiting at the provider. That costs nothing. */
export function useCollection() {
  const notices = useNotices();
  const { run, isBusy } = useAct('Could not collect the waiting results.');
  const collect = useCallback(
    () =>
      run(async () => {
        notices.tell('Collecting finished DataForSEO results (US$0)…', { tone: 'data' });
        // Told only when the collection has ended. If it throws, this notice is left out and the
        // error goes on to `run`.
        notices.tell(await collectPending());
      }),
    [run, notices],
  );
  return { collect, isCollecting: isBusy };
}

/** Answers what came of it, in words. */
async function collectPending(): Promise<string> {
  const run = await invoke('runs.dfs', { command: 'collect_pending', mode: 'queued', dryRun: false });
  // A job has only been started at this point, so the count is read from the followed job and not
  // from this first answer.
  if (run.job) {
    const job = await followJob(run.job.id);
    const problem = jobProblem(job);
    if (problem) throw new Error(problem);
    return `Checked waiting results (${nullText(jobNumber(job, 'collectedTasks'))} collected, US$0.0000).`;
  }
  if (run.reason) throw new Error(run.reason);
  // Null means that no count was given, which is kept apart from a count of zero: zero still gets
  // the sentence with a number.
  const count = run.collectedCount ?? null;
  return count === null ? 'Checked waiting results (US$0).' : `Collected ${plural(count, 'result')} (US$0).`;
}
