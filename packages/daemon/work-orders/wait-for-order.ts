import { listOpenQuestions, workOrderEvent } from '#engine/storage/control/work-order-events.ts';
import type { WorkOrderStatus } from '#engine/storage/workspace/work-orders.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { HOUR_MS } from '#shared/durations.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { requireOrder } from './require-order.ts';
import { submissionOf } from './submission/read-submission.ts';

const USUAL_WAIT_MS = 25_000;
/** A timer that is set for longer than it can hold would end at once. */
const LONGEST_WAIT_MS = HOUR_MS;

/** Answers the moment an order leaves its stage or a question about it is answered, or when the time is up. */
export async function waitForOrder(
  service: ServiceContext,
  { id, sinceStatus, timeoutMs = USUAL_WAIT_MS }: DaemonInput<'workOrders.wait'>,
): Promise<DaemonOutput<'workOrders.wait'>> {
  const { stores, events, clock, stopping } = service;
  const statusNow = () => requireOrder(stores.workspace, id).order.status;
  const asked = openQuestions(service, id);
  const stage = stageOf(sinceStatus ?? statusNow());
  const hasChanged = () => {
    const open = new Set(openQuestions(service, id).map((question) => question.id));
    return stageOf(statusNow()) !== stage || asked.some((question) => !open.has(question.id));
  };
  let changed = hasChanged();
  if (!changed && timeoutMs > 0) {
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    const endListening = events.listen(({ type, domain }) => {
      if (type !== 'invalidate' || domain !== 'work_orders') return;
      try {
        if (hasChanged()) resolve();
      } catch (error) {
        // The order may have gone with its site.
        reject(error);
      }
    });
    const over = () => resolve();
    const takeBack = clock.after(Math.min(timeoutMs, LONGEST_WAIT_MS), over);
    stopping.addEventListener('abort', over, { once: true });
    if (stopping.aborted) over();
    try {
      await promise;
    } finally {
      endListening();
      takeBack();
      stopping.removeEventListener('abort', over);
    }
    changed = hasChanged();
  }
  const [question] = openQuestions(service, id);
  const { order } = requireOrder(stores.workspace, id);
  return {
    workOrder: order,
    changed,
    timedOut: !changed,
    openQuestion: question ? workOrderEvent(question) : null,
    submission: submissionOf(stores, order),
  };
}

/** Work that was handed in is first queued and then checked: whoever waits for the outcome waits through both. */
function stageOf(status: WorkOrderStatus): WorkOrderStatus {
  return status === 'verifying' ? 'submitted' : status;
}

function openQuestions({ stores }: Stored, id: string) {
  return listOpenQuestions(stores.control, id);
}
