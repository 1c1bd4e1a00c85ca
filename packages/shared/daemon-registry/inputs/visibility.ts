/*
 * Validates input for sampling AI answers in batches, recording an answer by hand and listing what
 * was gathered. A batch takes many prompts and may name several engines, while a manual record
 * holds one prompt, one engine and one answer.
 */
import { z } from 'zod';
import {
  intSchema,
  llmEngineSchema,
  manualVisibilityEngineSchema,
  positiveIntSchema,
  visibilityEngineSchema,
} from '../primitives.ts';
import { optionalBoolean, optionalCount, optionalString, optionalStrings } from './building-blocks.ts';

/** Paid samples of what AI assistants answer. */
export const visibilityRunBatchInputSchema = z.strictObject({
  siteUid: z.string(),
  prompts: z.array(z.string()),
  engines: z.array(llmEngineSchema).exactOptional(),
  samples: positiveIntSchema.exactOptional(),
  locationCode: intSchema.exactOptional(),
  languageCode: optionalString,
  forceWebSearch: optionalBoolean,
  dryRun: optionalBoolean,
  isCostProofRun: optionalBoolean,
  submitOnly: optionalBoolean,
  async: optionalBoolean,
});

/** An answer that the owner saw and recorded by hand. */
export const manualVisibilityEvidenceInputSchema = z.strictObject({
  siteUid: z.string(),
  engine: manualVisibilityEngineSchema,
  prompt: z.string(),
  answerText: z.string(),
  citations: optionalStrings,
  locationCode: intSchema.nullable().exactOptional(),
  observedAt: optionalString,
});

/**
 * Three engine schemas are in use: one for batches, one for manual records and one for the list's
 * filter. An engine that one method accepts is therefore not automatically accepted by the others,
 * so check all three when adding one.
 */
export const visibilityInputSchemas = {
  'visibility.runBatch': visibilityRunBatchInputSchema,
  'visibility.importManual': manualVisibilityEvidenceInputSchema,
  'visibility.list': z.strictObject({
    siteUid: z.string(),
    engine: visibilityEngineSchema.exactOptional(),
    limit: optionalCount,
  }),
};
