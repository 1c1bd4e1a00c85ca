import type { AppJob } from '#bridge/records/app-job.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { jobString } from '../../../jobs/job-result.ts';
import { jobProblem } from '../../../jobs/job-words.ts';
import { outcomeProblem } from '../../../jobs/outcome-problem.ts';

interface SnapshotFacts {
  /** The latest one; null when there was none. */
  job: AppJob | null;
  /** How it stands could not be read. */
  isUnreadable: boolean;
  /** It isn't known yet whether there was one. */
  isLooking: boolean;
  /** One is being asked for. */
  isStarting: boolean;
  /** The site has been checked before, by whatever means. */
  hasEvidence: boolean;
  /** When its home page was last seen. */
  seenAt: string | null;
}

export interface SnapshotStatus {
  line: string;
  /** What keeps the result from being whole. */
  problem: string | null;
  /** One is being asked for, waits or runs. */
  isUnderWay: boolean;
}

/** How a site's free check stands, in words. */
export function snapshotStatus({ job, hasEvidence, seenAt, ...facts }: SnapshotFacts): SnapshotStatus {
  const isWorking = job !== null && !job.terminal;
  const isLast = job?.terminal && !isOutdated(job, seenAt);
  const problem = isLast ? (jobProblem(job) ?? outcomeProblem(job)) : null;
  const isUnderWay = facts.isStarting || (isWorking && !facts.isUnreadable);
  const status = (line: string) => ({ line, problem, isUnderWay });
  if (facts.isStarting) return status('Starting your snapshot…');
  if (facts.isUnreadable) return status('Could not read the snapshot status.');
  if (facts.isLooking) return status('Looking for a previous snapshot…');
  if (problem) return status(problem);
  if (job?.state === 'running') return status(`${PRODUCT_NAME} is collecting data.`);
  if (isWorking) return status('Your snapshot is in the queue.');
  if (job) return status('Latest home page checks');
  return status(hasEvidence ? 'Latest available checks' : 'Ready for a free snapshot (US$0).');
}

/**
 * Whether the site's latest checks are what the snapshot found, or newer. One that failed may still have found that the
 * site doesn't answer, which is an answer too.
 */
export function hasResult(
  job: AppJob,
  { checkedAt, seenAt }: Record<'checkedAt' | 'seenAt', string | null>,
): boolean {
  if (isOutdated(job, seenAt)) return true;
  if (job.state !== 'succeeded') return false;
  return jobString(job, 'outcome') !== 'failed' || (checkedAt ?? '') >= (job.startedAt ?? job.createdAt);
}

/** A snapshot of all sites is no job of this one, but may have seen it since. */
function isOutdated({ finishedAt }: AppJob, seenAt: string | null): boolean {
  return finishedAt !== null && seenAt !== null && seenAt > finishedAt;
}
