/*
 * Waits for a Work Order or a background job by passing the call on to the matching daemon method.
 * The ids decide which: exactly one of them has to be given. An unchanged Work Order is answered
 * in brief, as agents may call this again and again.
 */
import { z } from 'zod';
import { workOrderStatusSchema } from '#shared/daemon-registry/primitives.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { madeTool } from '../agent-tool.ts';

/** Clients give up on a tool after a minute. */
const LONGEST_WAIT_MS = 50_000;

export const wait = madeTool({
  about:
    'Waits until a Work Order leaves the given status or its question is answered, or until a background job ends. "submitted" lasts until the submission has been checked. Call it again when the time is up.',
  takes: z.strictObject({
    workOrderId: z.string().exactOptional(),
    sinceStatus: workOrderStatusSchema.exactOptional().describe('The status of the Work Order you last saw.'),
    jobId: z.string().exactOptional(),
    timeoutMs: z.int().min(0).max(LONGEST_WAIT_MS).exactOptional(),
  }),
  async answer({ workOrderId, jobId, sinceStatus, timeoutMs }, ask) {
    // Left out altogether when not given, so that the method's own handling of a missing time
    // applies.
    const time = timeoutMs === undefined ? {} : { timeoutMs };
    if (workOrderId !== undefined && jobId === undefined) {
      const since = sinceStatus && { sinceStatus };
      const answer = await ask('workOrders.wait', { id: workOrderId, ...time, ...since });
      // Something happened, so the agent gets the full answer.
      if (answer.changed) return answer;
      const { workOrder, openQuestion, timedOut } = answer;
      // An agent can wait all night, and reads every answer.
      return {
        workOrder: { id: workOrder.id, status: workOrder.status },
        changed: false,
        timedOut,
        openQuestion: openQuestion && { id: openQuestion.id },
      };
    }
    // `sinceStatus` has no meaning for a job and isn't passed on.
    if (jobId !== undefined && workOrderId === undefined) return ask('jobs.wait', { jobId, ...time });
    // Reached with neither id and also with both.
    throw new AppError('invalid_input', 'Name what to wait for: either a Work Order or a job.');
  },
});
