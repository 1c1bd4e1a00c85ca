/*
 * Picks between two sources for one site's snapshot: the job list, and a direct read of the job
 * just requested. Job, error, staleness and reload all come from the source in use, so a retry
 * reaches the call that failed.
 */
import type { AppJob } from '#bridge/records/app-job.ts';
import { useCall } from '../../../bridge/use-call.ts';

const SNAPSHOT_CHANGES = ['runs'] as const;

/** The snapshot of a site that matters: the one just asked for, until the list knows it or a later one. */
export function useLatestSnapshot(siteUid: string, requested: AppJob | null) {
  const changes = { invalidateDomains: SNAPSHOT_CHANGES, siteUid };
  const list = useCall('jobs.list', { siteUid, recentLimit: 50 }, changes);
  const { active = [], recent = [] } = list.data ?? {};
  const listed = [...active, ...recent].find((job) => job.kind === 'snapshot' && job.siteUid === siteUid);
  const follows = requested !== null && !isAsNew(listed, requested);
  const one = useCall('jobs.get', { jobId: requested?.id ?? '' }, { ...changes, enabled: follows });

  const { error, stale, reload } = follows ? one : list;
  // Until the direct read answers, the requested job itself is used, so the screen doesn't fall
  // back to looking for one.
  const job: AppJob | null = (follows ? (one.data ?? requested) : listed) ?? null;
  return { job, reload, isUnreadable: error !== undefined || stale, isLooking: !job && list.loading };
}

/**
 * On equal creation times with different ids, the requested job is still followed.
 */
function isAsNew(listed: AppJob | undefined, requested: AppJob): boolean {
  return listed !== undefined && (listed.id === requested.id || listed.createdAt > requested.createdAt);
}
