import { AppError } from '#shared/errors/app-error.ts';
import type { WorkOrderStatus } from './work-orders.ts';

const TAKE_ANOTHER = 'Take another one: nobody works on this one any more.';
const WAIT_FOR_CHECK = 'Wait until the submitted work has been checked.';

/** How an order can be worked on again. */
const NEXT: Readonly<Record<WorkOrderStatus, string>> = {
  draft: 'It can be claimed once it has been given out.',
  ready: 'Claim it first.',
  claimed: 'Take another one, or wait until its lease has ended.',
  submitted: WAIT_FOR_CHECK,
  verifying: WAIT_FOR_CHECK,
  needs_input: 'Submit the mended work. That takes no new claim.',
  held_freeze: 'It can be claimed once no release freezes its pages.',
  abandoned: 'Claim it again, then go on.',
  pr_open: 'Its work has passed. It can be claimed once the owner has made it ready again.',
  merged: TAKE_ANOTHER,
  verified_live: TAKE_ANOTHER,
  cancelled: TAKE_ANOTHER,
};

export function refusedByStatus(status: WorkOrderStatus, message: string): AppError {
  return new AppError('conflict', message, { status }, NEXT[status]);
}
