/*
 * Validates input for the life of a work order: creating it, claiming it under a lease, submitting
 * the result, and confirming or recording that it went out. After creation the orders are
 * addressed by id, and bundling takes a list of ids for one site. The schemas check only the shape
 * of each call, not whether an order is in a fitting state for it.
 */
import { z } from 'zod';
import { confirmDeploymentInput } from '../../releases/verification-trail.ts';
import { investigationSourceSchema } from '../../search/investigation-source.ts';
import { intSchema, workOrderKindSchema, workOrderStatusSchema } from '../primitives.ts';
import {
  optionalBoolean,
  optionalCount,
  optionalNullableString,
  optionalNumber,
  optionalString,
  optionalStrings,
  siteSelector,
} from './building-blocks.ts';

/** Glob patterns, relative to the repository, of the files a change may touch. An empty list allows them all. */
export const workOrderScopeSchema = z
  .array(z.string().max(200, 'Keep each allowed path to 200 characters.'))
  .max(50, 'Name at most 50 allowed paths.');

/**
 * Both ends are plain strings, so paths and full addresses pass alike. No range of redirect codes
 * is set for status.
 */
export const redirectRuleSchema = z.strictObject({
  from: z.string(),
  to: z.string(),
  status: intSchema.exactOptional(),
});

/**
 * An order can start only as draft or ready, though the list can filter by whatever
 * workOrderStatusSchema holds. For scope, a missing key, null and an empty list are three
 * different inputs that all pass. targetUrls is required but may be empty.
 */
export const workOrderCreateInputSchema = z.strictObject({
  /** The comparison that the order was created from. */
  investigation: investigationSourceSchema.exactOptional(),
  ...siteSelector,
  kind: workOrderKindSchema,
  title: z.string(),
  playbookSlug: optionalString,
  targetUrls: z.array(z.string()),
  redirectRules: z.array(redirectRuleSchema).exactOptional(),
  briefMd: optionalString,
  acceptanceChecks: optionalStrings,
  priorityScore: optionalNumber,
  locality: optionalString,
  forceOverrideFreeze: optionalBoolean,
  status: z.enum(['draft', 'ready']).exactOptional(),
  idempotencyKey: optionalString,
  /** Only the owner may set it. */
  scope: workOrderScopeSchema.nullable().exactOptional(),
});

/**
 * Claiming, renewing and releasing share one record, so leaseHours is accepted with 'release' too.
 * It must be above zero and may be a fraction: 0.5 passes, 0 is refused.
 */
export const workOrderClaimInputSchema = z.strictObject({
  id: z.string(),
  action: z.enum(['claim', 'renew', 'release']),
  agentId: optionalString,
  leaseHours: z.number().positive().exactOptional(),
  idempotencyKey: optionalString,
});

/**
 * Only id is required, so an order can be submitted without a branch, commit or pull request as
 * far as this schema goes.
 */
export const workOrderSubmitInputSchema = z.strictObject({
  id: z.string(),
  branchName: optionalString,
  commitSha: optionalString,
  prUrl: optionalNullableString,
  summary: optionalString,
  canaryUrl: optionalString,
  skipCanary: optionalBoolean,
  async: optionalBoolean,
  idempotencyKey: optionalString,
});

/**
 * confirmDeployment takes its schema from the verification trail, so its fields are changed there.
 * markMerged needs only the id, and releaseLabel passes even when createRelease is absent.
 */
export const workOrdersInputSchemas = {
  'workOrders.list': z
    .strictObject({
      siteUid: optionalString,
      status: workOrderStatusSchema.exactOptional(),
      limit: optionalCount,
    })
    .optional(),
  'workOrders.get': z.strictObject({ id: z.string() }),
  'workOrders.create': workOrderCreateInputSchema,
  'workOrders.claim': workOrderClaimInputSchema,
  'workOrders.submit': workOrderSubmitInputSchema,
  /** Puts several orders into one pull request. */
  'workOrders.bundlePr': z.strictObject({
    siteUid: z.string(),
    workOrderIds: z.array(z.string()),
    title: optionalString,
    baseBranch: optionalString,
    dryRun: optionalBoolean,
  }),
  'workOrders.exportBrief': z.strictObject({ id: z.string(), outputPath: optionalString }),
  'workOrders.confirmDeployment': confirmDeploymentInput,
  'workOrders.markMerged': z.strictObject({
    id: z.string(),
    commitSha: optionalString,
    prUrl: optionalString,
    /** Log a release too. */
    createRelease: optionalBoolean,
    releaseLabel: optionalString,
  }),
};
