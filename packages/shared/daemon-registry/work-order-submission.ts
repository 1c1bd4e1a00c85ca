import { z } from 'zod';
import { buildVerificationSchema } from './build-verification.ts';
import { nullableString } from './outputs/building-blocks.ts';
import { jsonRecordSchema } from './primitives.ts';

/** What the owner and agents have done with a Work Order. */

export const workOrderEventSchema = z.object({
  id: z.string(),
  workOrderId: z.string(),
  siteUid: z.string(),
  kind: z.enum(['ask', 'answer', 'attach_pr', 'cancel', 'lease', 'release', 'submit']),
  /** The owner or an agent. */
  actor: z.string(),
  /** A question, an answer, a pull request's address or a reason. */
  body: jsonRecordSchema,
  createdAt: z.string(),
  /** When and by whom a question was answered. */
  resolvedAt: nullableString,
  resolvedBy: nullableString,
});
export type WorkOrderEvent = z.infer<typeof workOrderEventSchema>;

export const workOrderSubmissionSummarySchema = z.object({
  id: z.string(),
  workOrderId: z.string(),
  siteUid: z.string(),
  actor: z.string(),
  /** The agent token it came with. */
  tokenId: nullableString,
  baseCommit: nullableString,
  headCommit: nullableString,
  branchName: nullableString,
  summary: nullableString,
  changedFiles: z.array(z.string()),
  /** The changed files outside the paths the Work Order allows. */
  outOfScope: z.array(z.string()),
  status: z.enum(['refused', 'queued', 'running', 'finished', 'failed', 'cancelled']),
  jobId: nullableString,
  build: buildVerificationSchema.nullable(),
  /** The agent's claims, checked against the site's verified facts. */
  claimAudit: z
    .object({
      checked: z.boolean(),
      passed: z.boolean().nullable(),
      verifiedCount: z.number(),
      unverifiedCount: z.number(),
    })
    .nullable(),
  routedToNeedsInput: z.boolean().nullable(),
  needsInputReasons: z.array(z.string()),
  createdAt: z.string(),
  finishedAt: nullableString,
});
export type WorkOrderSubmissionSummary = z.infer<typeof workOrderSubmissionSummarySchema>;
