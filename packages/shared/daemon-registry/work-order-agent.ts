import { z } from 'zod';
import { siteVerificationSettingsSchema, verificationSetInputSchema } from './build-verification.ts';
import {
  optionalBoolean,
  optionalCount,
  optionalNullableString,
  optionalString,
  siteSelector,
} from './inputs/building-blocks.ts';
import {
  factSourceKindSchema,
  localProofSourceSchema,
  siteDecisionStatusSchema,
  workOrderStatusSchema,
} from './primitives.ts';

/** What a coding agent and the owner say to each other while a Work Order is out. */

/** The fields of all three modes in one record, since agents' tools take flat arguments. */
export const factsSaveInputSchema = z.strictObject({
  mode: z.enum(['fact', 'local_proof', 'decision']),
  ...siteSelector,

  factKey: optionalString,
  value: z.unknown().exactOptional(),
  sourceKind: factSourceKindSchema.exactOptional(),
  sourceRef: optionalNullableString,
  expiresAt: optionalNullableString,
  validateAbn: optionalBoolean,
  lookupAbr: optionalBoolean,
  syncSiteFactsFile: optionalBoolean,

  locality: optionalString,
  postcode: optionalString,
  serviceSlug: optionalString,
  jobDate: optionalString,
  proofSource: localProofSourceSchema.exactOptional(),
  summary: optionalString,
  assetPath: optionalNullableString,
  reviewExcerpt: optionalNullableString,

  category: optionalString,
  title: optionalString,
  rationale: optionalString,
  decisionStatus: siteDecisionStatusSchema.exactOptional(),

  idempotencyKey: optionalString,
});

export const workOrderAgentInputSchemas = {
  'workOrders.wait': z.strictObject({
    id: z.string(),
    /** The status the caller last saw. */
    sinceStatus: workOrderStatusSchema.exactOptional(),
    timeoutMs: optionalCount,
  }),
  'workOrders.ask': z.strictObject({
    id: z.string(),
    question: z.string(),
    idempotencyKey: optionalString,
  }),
  'workOrders.answer': z.strictObject({
    id: z.string(),
    /** The question answered. */
    eventId: optionalString,
    answer: z.string(),
  }),
  'workOrders.attachPr': z.strictObject({
    id: z.string(),
    prUrl: z.string(),
    idempotencyKey: optionalString,
  }),
  'workOrders.cancel': z.strictObject({
    id: z.string(),
    reason: optionalString,
    idempotencyKey: optionalString,
  }),
  'workOrders.submission': z.strictObject({
    id: z.string(),
    /** Look for its branch too, also where it was pushed to. That takes a moment. */
    withBranch: optionalBoolean,
  }),
  'verification.get': z.strictObject({ siteUid: z.string() }),
  'verification.set': verificationSetInputSchema,
  'facts.save': factsSaveInputSchema,
};

const verificationSettingsAnswerSchema = z.object({ settings: siteVerificationSettingsSchema });

export const workOrderAgentOutputSchemas = {
  'verification.get': verificationSettingsAnswerSchema,
  'verification.set': verificationSettingsAnswerSchema,
};
