import { z } from 'zod';
import { publishTargetDtoSchema } from '../report-publication.ts';
import { closedOkTrue, nullableString } from './building-blocks.ts';
import { abnValidationSchema, auAbnLookupResultSchema } from './business-numbers.ts';
import {
  factsFileSyncResultSchema,
  localProofRowSchema,
  proofImportResultSchema,
  siteDecisionSchema,
  verifiedFactRowSchema,
} from './facts.ts';
import { leadReceiptSchema, leadSummarySchema, leadSyncResultSchema } from './lead-receipts.ts';

/** Null when the facts file was not written with the save. */
const syncedFile = factsFileSyncResultSchema.nullable();

/** A saved fact answers in one of two forms, told apart by `abrLookup` and `isExpired`. */
export const factsSaveResultSchema = z.union([
  z.strictObject({
    mode: z.literal('fact'),
    /** Null when the check of the business number kept it from being saved. */
    fact: verifiedFactRowSchema.nullable(),
    abrLookup: auAbnLookupResultSchema,
    syncedFile,
  }),
  z.strictObject({
    mode: z.literal('fact'),
    fact: verifiedFactRowSchema,
    isExpired: z.boolean(),
    syncedFile,
  }),
  z.strictObject({ mode: z.literal('local_proof'), item: localProofRowSchema }),
  z.strictObject({ mode: z.literal('decision'), decision: siteDecisionSchema }),
]);

export const factsLeadsOutputSchemas = {
  'facts.upsert': z.strictObject({ fact: verifiedFactRowSchema }),
  'proof.add': z.strictObject({ item: localProofRowSchema }),
  'proof.importCsv': proofImportResultSchema,
  'facts.syncFile': factsFileSyncResultSchema,
  'facts.saveDecision': z.strictObject({ decision: siteDecisionSchema }),
  'facts.listDecisions': z.strictObject({ decisions: z.array(siteDecisionSchema) }),
  'facts.save': factsSaveResultSchema,
  'au.validateAbn': abnValidationSchema,
  'au.lookupAbn': auAbnLookupResultSchema,
  'au.saveAbrGuid': closedOkTrue,
  'leads.list': z.strictObject({
    receipts: z.array(leadReceiptSchema),
    summary: leadSummarySchema,
    /** Where the site's enquiries are fetched, or null while nothing is set up. */
    workerAddress: nullableString,
  }),
  'leads.sync': leadSyncResultSchema,
  'leads.updateVerdict': z.strictObject({ receipt: leadReceiptSchema }),
  'leads.saveConfig': closedOkTrue,
  'publishTargets.list': z.strictObject({ targets: z.array(publishTargetDtoSchema) }),
  'publishTargets.save': z.strictObject({ target: publishTargetDtoSchema }),
  'publishTargets.delete': z.strictObject({ deleted: z.boolean() }),
};
