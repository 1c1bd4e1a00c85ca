import { changeSubmission, getAcceptedSubmission } from '#engine/storage/control/work-order-submissions.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../../service-context.ts';

/** Ends the check of an order's work, if one waits or runs, and answers its job. */
export function stopSubmission(
  { stores: { control }, jobs }: ServiceContext,
  orderId: string,
): string | null {
  // Not always the latest: work that was refused since has no check.
  const open = getAcceptedSubmission(control, orderId);
  if (open?.status !== 'queued' && open?.status !== 'running') return null;
  // First the submission: its job does nothing for one that isn't waiting any more.
  changeSubmission(control, open.id, { status: 'cancelled', finishedAt: isoUtcNow() });
  if (open.job_id === null || !jobs.find(open.job_id)) return null;
  return jobs.cancel(open.job_id).cancelled ? open.job_id : null;
}
