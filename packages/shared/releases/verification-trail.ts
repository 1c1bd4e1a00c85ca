import { z } from 'zod';
import {
  nonNegativeIntSchema,
  positiveIntSchema,
  workOrderStatusSchema,
} from '../daemon-registry/primitives.ts';
import { investigationSourceSchema } from '../search/investigation-source.ts';
import { releaseVerdictCardSchema } from './release-verdict-card.ts';

/** A Work Order's way from the comparison it came from, over submission, merge and deployment, to a verdict. */

export const verificationTrailInput = z.strictObject({
  /** Only orders still in progress. */
  openOnly: z.boolean().exactOptional(),
  siteUid: z.string().min(1),
  workOrderId: z.string().min(1).exactOptional(),
  limit: positiveIntSchema.max(50).exactOptional(),
});
export type VerificationTrailInput = z.infer<typeof verificationTrailInput>;

export const trailOrderSchema = z.strictObject({
  id: z.string(),
  title: z.string(),
  status: workOrderStatusSchema,
  createdAt: z.string(),
  targets: z.array(z.string()),
  source: investigationSourceSchema.nullable(),
  /** The latest one. */
  submission: z
    .strictObject({
      commitSha: z.string(),
      submittedAt: z.string(),
      build: z.enum(['passed', 'failed', 'not_checked']),
      claimsPassed: z.boolean().nullable(),
    })
    .nullable(),
  mergeCommit: z.string().nullable(),
  release: z
    .strictObject({
      id: z.number(),
      label: z.string(),
      date: z.string(),
      freezeUntil: z.string().nullable(),
      frozen: z.boolean(),
    })
    .nullable(),
  /** The owner's word that the change went live. */
  deployment: z
    .strictObject({ date: z.string(), confirmedAt: z.string(), commitSha: z.string().nullable() })
    .nullable(),
  live: z.array(
    z.strictObject({
      url: z.string(),
      path: z.string(),
      state: z.enum(['pending', 'passed', 'failed']),
      checkedAt: z.string().nullable(),
      failedChecks: z.array(z.string()),
      requiredExpectations: z.array(z.enum(['expectedH1', 'expectedCanonical'])).exactOptional(),
    }),
  ),
  verdict: releaseVerdictCardSchema.nullable(),
  /** What the order waits for or has reached. "failed" is a failed live check. */
  stage: z.enum([
    'work',
    'merge',
    'deployment',
    'live',
    'failed',
    'measuring',
    'review',
    'signed',
    'blocked',
  ]),
  /** The stage in one plain sentence. */
  reason: z.string(),
  canConfirm: z.boolean(),
});
export type TrailOrder = z.infer<typeof trailOrderSchema>;

export const verificationTrailSchema = z.strictObject({
  siteUid: z.string(),
  /** Every order that matches, beyond the limit too. */
  total: nonNegativeIntSchema,
  orders: z.array(trailOrderSchema),
});
export type VerificationTrail = z.infer<typeof verificationTrailSchema>;

export const confirmDeploymentInput = z.strictObject({
  siteUid: z.string().min(1),
  workOrderId: z.string().min(1),
  /** Null when no release is logged yet. */
  releaseId: positiveIntSchema.nullable(),
  commitSha: z.string().min(1).max(100).nullable(),
  /** The day it went live. */
  date: z.iso.date(),
});
export type ConfirmDeploymentInput = z.infer<typeof confirmDeploymentInput>;

/** The release the deployment now belongs to. */
export const confirmDeploymentResult = z.strictObject({ releaseId: positiveIntSchema });
export type ConfirmDeploymentResult = z.infer<typeof confirmDeploymentResult>;
