import type { BridgeResult } from '#bridge/bridge-types.ts';
import type { AppJob } from '#bridge/records/app-job.ts';
import { useNotices } from '../../acts/notices.ts';
import { inWords } from '../../bridge/in-words.ts';
import { followJob } from '../../jobs/follow-job.ts';
import { jobProblem } from '../../jobs/job-words.ts';

interface RunWords {
  queued: string;
  /** For a price that was confirmed before */
  repeated?: string;
  /** What it brought, once it has succeeded */
  outcome: (job: AppJob) => string;
  /** For want of better words */
  failed: string;
}

/** Tells how a confirmed run goes on. Others can be priced, confirmed and followed meanwhile. */
export function usePaidRun() {
  const notices = useNotices();
  return async (run: Pick<BridgeResult<'paid.confirm'>, 'job' | 'deduplicated'>, words: RunWords) => {
    const { repeated = 'This preview was already confirmed; following that run.' } = words;
    const begun = run.deduplicated ? repeated : words.queued;
    notices.tell(begun, { tone: 'data' });
    try {
      const job = await followJob(run.job.id);
      const problem = jobProblem(job);
      if (problem) throw new Error(problem);
      notices.tell(words.outcome(job));
    } catch (thrown) {
      notices.fail((thrown instanceof Error && inWords(thrown)) || words.failed);
    }
  };
}
