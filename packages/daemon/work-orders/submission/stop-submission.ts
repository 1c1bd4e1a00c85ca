import { changeSubmission, listSubmissions } from '#engine/storage/control/work-order-submissions.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../../service-context.ts';

/** Ends the check of an order's latest submission, if one waits or runs, and answers its job. */
export function stopSubmission(
  { stores: { control }, jobs }: ServiceContext,
  orderId: string,
): string | null {
  const [latest] = listSubmissions(control, orderId);
  if (!latest || (latest.status !== 'queued' && latest.status !== 'running')) return null;
  // First the submission: its job does nothing for one that isn't waiting any more.
  changeSubmission(control, latest.id, { status: 'cancelled', finishedAt: isoUtcNow() });
  if (latest.job_id === null || !jobs.find(latest.job_id)) return null;
  return jobs.cancel(latest.job_id).cancelled ? latest.job_id : null;
}
