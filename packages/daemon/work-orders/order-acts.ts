import { updateWorkOrderStatus } from '#engine/storage/workspace/work-order-progress.ts';
import {
  setWorkOrderScope,
  type WorkOrderRow,
  type WorkOrderStatus,
} from '#engine/storage/workspace/work-orders.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { WorkOrderEvent } from '#shared/daemon-registry/work-order-submission.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { actorOf, type Caller } from '../caller.ts';
import { assertShortEnough } from '../server/record-size.ts';
import { required } from '../server/required.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { endLease } from './lease.ts';
import { logEvent } from './log-event.ts';
import { assertMayWorkOn, heldLease, isHolder } from './may-work-on.ts';
import { pullRequestAddress } from './named-work.ts';
import { requireOrder } from './require-order.ts';
import { stopSubmission } from './submission/stop-submission.ts';

/** The states in which nobody works on an order any more, whoever asks. */
export const OVER: readonly WorkOrderStatus[] = ['merged', 'verified_live', 'cancelled'];

export function askOwner(
  { stores }: Stored,
  input: DaemonInput<'workOrders.ask'>,
  caller: Caller,
): DaemonOutput<'workOrders.ask'> {
  const question = required(input.question, 'question');
  assertShortEnough({ question }, 'The question');
  const order = openOrder({ stores }, input.id);
  const event = logEvent(stores, order, actorOf(caller), 'ask', { question });
  // The work stands still only when whoever does it asks.
  const stops = order.status === 'claimed' && isHolder(heldLease(stores, order), caller);
  const workOrder = stops
    ? updateWorkOrderStatus(stores.workspace, order.id, { status: 'needs_input' })!
    : order;
  return { workOrder, event };
}

export function attachPr(
  { stores }: Stored,
  { id, prUrl }: DaemonInput<'workOrders.attachPr'>,
  caller: Caller,
): DaemonOutput<'workOrders.attachPr'> {
  const order = openOrder({ stores }, id);
  assertMayWorkOn(stores, order, caller);
  const address = pullRequestAddress(prUrl);
  const workOrder = updateWorkOrderStatus(stores.workspace, id, { status: order.status, prUrl: address })!;
  return { workOrder, event: logEvent(stores, order, actorOf(caller), 'attach_pr', { prUrl: address }) };
}

/** For good, and with it the lease and the check that still runs. */
export function cancelOrder(
  service: ServiceContext,
  { id, reason = '' }: DaemonInput<'workOrders.cancel'>,
  caller: Caller,
): DaemonOutput<'workOrders.cancel'> {
  const { stores } = service;
  const order = openOrder(service, id);
  assertMayWorkOn(stores, order, caller);
  assertShortEnough({ reason }, 'The reason');
  const body = reason.trim() === '' ? {} : { reason: reason.trim() };
  let event: WorkOrderEvent | undefined;
  const workOrder = endLease(
    stores,
    id,
    () => updateWorkOrderStatus(stores.workspace, id, { status: 'cancelled' })!,
    () => {
      event = logEvent(stores, order, actorOf(caller), 'cancel', body);
    },
  );
  return { workOrder, event: event!, cancelledJobId: stopSubmission(service, id) };
}

export function limitScope(
  { stores }: Stored,
  { id, scope }: DaemonInput<'workOrders.setScope'>,
): DaemonOutput<'workOrders.setScope'> {
  openOrder({ stores }, id);
  return { workOrder: setWorkOrderScope(stores.workspace, id, scopeJson(scope))! };
}

/** Null for the whole repository, which is also what a list without a pattern allows. */
export function scopeJson(scope: readonly string[] | null | undefined): string | null {
  const globs = (scope ?? []).map((glob) => glob.trim()).filter((glob) => glob !== '');
  return globs.length === 0 ? null : JSON.stringify(globs);
}

function openOrder({ stores }: Stored, id: string): WorkOrderRow {
  const { order } = requireOrder(stores.workspace, id);
  if (!OVER.includes(order.status)) return order;
  const what = order.status === 'cancelled' ? 'was cancelled' : 'is merged';
  throw new AppError('conflict', `This Work Order ${what}, so it no longer changes.`, {
    id,
    status: order.status,
  });
}
