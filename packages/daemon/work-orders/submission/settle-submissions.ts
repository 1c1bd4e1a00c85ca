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

/** Gives orders back whose check was cancelled before it began, or was lost with the service. */
export const settleSubmissions: DueTask = {
  name: 'settle_work_order_submissions',
  isDue: (_lastDone, service) => leftSubmissions(service).length > 0,
  async run({ service }) {
    const { stores } = service;
    for (const { id, work_order_id: orderId } of leftSubmissions(service)) {
      changeSubmission(stores.control, id, { status: 'cancelled', finishedAt: isoUtcNow() });
      const order = getWorkOrder(stores.workspace, orderId);
      if (order && ['submitted', 'verifying'].includes(order.status)) handBack(stores, order);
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
