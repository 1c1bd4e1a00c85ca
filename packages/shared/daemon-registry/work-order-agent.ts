import { z } from 'zod';
import { siteVerificationSettingsSchema, verificationSetInputSchema } from './build-verification.ts';
import {
  factSourceKindSchema,
  localProofSourceSchema,
  nonNegativeIntSchema,
  workOrderStatusSchema,
} from './primitives.ts';

/** What a coding agent and the owner say to each other while a Work Order is out. */

/** The fields of all three modes in one record, since agents' tools take flat arguments. */
export const factsSaveInputSchema = z.strictObject({
  mode: z.enum(['fact', 'local_proof', 'decision']),
  siteUid: z.string().exactOptional(),
  slug: z.string().exactOptional(),

  factKey: z.string().exactOptional(),
  value: z.unknown().exactOptional(),
  sourceKind: factSourceKindSchema.exactOptional(),
  sourceRef: z.string().nullable().exactOptional(),
  expiresAt: z.string().nullable().exactOptional(),
  validateAbn: z.boolean().exactOptional(),
  lookupAbr: z.boolean().exactOptional(),
  syncSiteFactsFile: z.boolean().exactOptional(),

  locality: z.string().exactOptional(),
  postcode: z.string().exactOptional(),
  serviceSlug: z.string().exactOptional(),
  jobDate: z.string().exactOptional(),
  proofSource: localProofSourceSchema.exactOptional(),
  summary: z.string().exactOptional(),
  assetPath: z.string().nullable().exactOptional(),
  reviewExcerpt: z.string().nullable().exactOptional(),

  category: z.string().exactOptional(),
  title: z.string().exactOptional(),
  rationale: z.string().exactOptional(),
  decisionStatus: z.enum(['active', 'superseded', 'rejected']).exactOptional(),

  idempotencyKey: z.string().exactOptional(),
});

export const workOrderAgentInputSchemas = {
  'workOrders.wait': z.strictObject({
    id: z.string(),
    /** The status the caller last saw. */
    sinceStatus: workOrderStatusSchema.exactOptional(),
    timeoutMs: nonNegativeIntSchema.exactOptional(),
  }),
  'workOrders.ask': z.strictObject({
    id: z.string(),
    question: z.string(),
    idempotencyKey: z.string().exactOptional(),
  }),
  'workOrders.answer': z.strictObject({
    id: z.string(),
    /** The question answered. */
    eventId: z.string().exactOptional(),
    answer: z.string(),
  }),
  'workOrders.attachPr': z.strictObject({
    id: z.string(),
    prUrl: z.string(),
    idempotencyKey: z.string().exactOptional(),
  }),
  'workOrders.cancel': z.strictObject({
    id: z.string(),
    reason: z.string().exactOptional(),
    idempotencyKey: z.string().exactOptional(),
  }),
  'workOrders.submission': z.strictObject({ id: z.string() }),
  'verification.get': z.strictObject({ siteUid: z.string() }),
  'verification.set': verificationSetInputSchema,
  'facts.save': factsSaveInputSchema,
};

const verificationSettingsAnswerSchema = z.object({ settings: siteVerificationSettingsSchema });

export const workOrderAgentOutputSchemas = {
  'verification.get': verificationSettingsAnswerSchema,
  'verification.set': verificationSettingsAnswerSchema,
};
