import {
  changeSubmission,
  listOpenSubmissions,
  type WorkOrderSubmissionRow,
} from '#engine/storage/control/work-order-submissions.ts';
import { getWorkOrder } from '#engine/storage/workspace/work-orders.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../../jobs/due-task.ts';
import type { ServiceContext } from '../../service-context.ts';
import { handBack } from '../hand-back.ts';

/**
 * Gives orders back whose check was cancelled before it began, or was lost with the service. One that has moved on with
 * what the check found was checked to the end.
 */
export const settleSubmissions: DueTask = {
  name: 'settle_work_order_submissions',
  goesOnInDoubt: true,
  isDue: (_lastDone, service) => leftSubmissions(service).length > 0,
  async run({ service }) {
    const { stores } = service;
    for (const { id, work_order_id: orderId, result_json: result } of leftSubmissions(service)) {
      const order = getWorkOrder(stores.workspace, orderId);
      const isWaiting = order !== null && ['submitted', 'verifying'].includes(order.status);
      const status = result !== null && !isWaiting ? 'finished' : 'cancelled';
      changeSubmission(stores.control, id, { status, finishedAt: isoUtcNow() });
      if (isWaiting) handBack(stores, order);
    }
    return {};
  },
};

function leftSubmissions({ stores, jobs }: ServiceContext): WorkOrderSubmissionRow[] {
  return listOpenSubmissions(stores.control).filter(({ job_id }) => {
    const job = job_id === null ? null : jobs.find(job_id);
    return !job || job.terminal;
  });
}
