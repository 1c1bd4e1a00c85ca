import { z } from 'zod';
import { optionalBoolean } from './inputs/building-blocks.ts';
import { intSchema } from './primitives.ts';

/**
 * The removal of facts, proof and decisions that the owner made. A dry run comes first: it tells which Work Orders
 * rely on the record, so that the owner can be asked.
 */

export const ownerRecordDeleteInput = z.strictObject({
  siteUid: z.string().min(1),
  id: z.string().min(1).max(200),
  dryRun: optionalBoolean,
});

export const ownerRecordKindSchema = z.enum(['fact', 'proof', 'decision']);
export type OwnerRecordKind = z.infer<typeof ownerRecordKindSchema>;

export const ownerRecordRelianceSchema = z.object({
  kind: z.literal('work_order'),
  id: z.string(),
  title: z.string(),
  status: z.string(),
  /** One plain sentence on how it relies on the record. */
  reason: z.string(),
});
export type OwnerRecordReliance = z.infer<typeof ownerRecordRelianceSchema>;

export const ownerRecordDeleteResultSchema = z.object({
  dryRun: z.boolean(),
  /** Whether this call removed the record. */
  deleted: z.boolean(),
  record: z.object({
    kind: ownerRecordKindSchema,
    id: z.string(),
    siteUid: z.string(),
    /** The name that the confirmation and the activity log use. */
    label: z.string(),
  }),
  /** The open Work Orders whose latest check grounded a claim in this record. */
  reliedOnBy: z.array(ownerRecordRelianceSchema),
  /** The entry in the activity log. Null for a dry run. */
  activityId: intSchema.nullable(),
});
export type OwnerRecordDeleteResult = z.infer<typeof ownerRecordDeleteResultSchema>;

export const ownerDeletesInputSchemas = {
  'facts.delete': ownerRecordDeleteInput,
  'proof.delete': ownerRecordDeleteInput,
  'facts.deleteDecision': ownerRecordDeleteInput,
};

export const ownerDeletesOutputSchemas = {
  'facts.delete': ownerRecordDeleteResultSchema,
  'proof.delete': ownerRecordDeleteResultSchema,
  'facts.deleteDecision': ownerRecordDeleteResultSchema,
};
