import { listOpenQuestions, resolveQuestion } from '#engine/storage/control/work-order-events.ts';
import {
  getWorkOrder,
  type WorkOrderRow,
  type WorkOrderStatus,
} from '#engine/storage/workspace/work-orders.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Stored } from '../service-context.ts';
import { handBack } from './hand-back.ts';
import { logEvent } from './log-event.ts';

/** Orders on which an agent works or may work. Any other has gone on without the answer. */
const WAITING: readonly WorkOrderStatus[] = ['needs_input', 'claimed', 'abandoned', 'ready'];

/** Gives an agent the answer it waits for, and the work back to it, or to everybody once its lease has ended. */
export function answerQuestion(
  { stores }: Stored,
  { id, eventId, answer }: DaemonInput<'workOrders.answer'>,
  actor: string,
): DaemonOutput<'workOrders.answer'> {
  const { control, workspace } = stores;
  const text = answer.trim();
  if (text === '') throw new AppError('invalid_input', 'The answer is empty.', { field: 'answer' });
  const order = getWorkOrder(workspace, id);
  if (!order) throw new AppError('not_found', 'There is no such Work Order.', { id });
  const questions = order.status === 'cancelled' ? [] : listOpenQuestions(control, id);
  const question = eventId === undefined ? questions[0] : questions.find((each) => each.id === eventId);
  if (!question) throw notWaiting(order, eventId);

  // First the order: should the service end in between, the question is still open and can be answered again.
  const workOrder = WAITING.includes(order.status) ? handBack(stores, order) : order;
  const event = joinWrites(control.db, () => {
    resolveQuestion(control, question, actor, isoUtcNow());
    return logEvent(stores, order, actor, 'answer', { answer: text, questionId: question.id });
  });
  return { workOrder, event };
}

function notWaiting({ id, status }: WorkOrderRow, eventId: string | undefined): AppError {
  const details = { id, ...(eventId !== undefined && { eventId }) };
  return status === 'cancelled'
    ? new AppError('conflict', 'This Work Order was cancelled, so nobody waits for an answer.', details)
    : new AppError(
        'conflict',
        'No agent waits for an answer to this question.',
        details,
        'Refresh to see whether it was answered already.',
      );
}
