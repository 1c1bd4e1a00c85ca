import { z } from 'zod';
import { paidPreviewSchema } from '../paid-preview.ts';
import {
  llmEngineSchema,
  microsSchema,
  nonNegativeIntSchema,
  positiveIntSchema,
  visibilityEngineSchema,
  visibilitySourceSchema,
} from '../primitives.ts';
import { nullableInt, nullableMicros, nullableNumber, nullableString } from './building-blocks.ts';
import { spendHeadroomSchema } from './spend.ts';

/** One answer of an AI assistant. Answers vary, so a batch asks the same prompt several times. */
export const visibilitySampleSchema = z.strictObject({
  id: z.string(),
  site_uid: z.string(),
  batch_id: z.string(),
  batch_evidence: z
    .strictObject({
      /** Samples of this prompt and engine. */
      expected: positiveIntSchema,
      /** Samples of the whole batch. */
      total: positiveIntSchema,
      cacheHits: nonNegativeIntSchema,
      languageCode: nullableString,
      forceWebSearch: z.boolean().nullable(),
    })
    .exactOptional(),
  sample_index: positiveIntSchema,
  engine: visibilityEngineSchema,
  source: visibilitySourceSchema,
  prompt: z.string(),
  location_code: nullableInt,
  /** Null, like `cited`, when nobody has judged the answer. */
  mentioned: nullableInt,
  cited: nullableInt,
  matched_entities: z.array(z.string()),
  citations: z.array(z.string()),
  competitors: z.array(z.string()),
  answer_blob_sha256: nullableString,
  task_id: nullableString,
  observed_at: z.string(),
});
export type VisibilitySample = z.infer<typeof visibilitySampleSchema>;

/** The samples of one prompt and engine, summed up. */
export const visibilityPromptSummarySchema = z.strictObject({
  siteUid: z.string(),
  prompt: z.string(),
  engine: visibilityEngineSchema,
  batchId: nullableString,
  locationCode: nullableInt,
  mentionedCount: nonNegativeIntSchema,
  citedCount: nonNegativeIntSchema,
  totalRuns: nonNegativeIntSchema,
  mentionRate: nullableNumber,
  citationRate: nullableNumber,
  confidenceLabel: nullableString,
  matchedEntities: z.array(z.string()),
  topCompetitors: z.array(z.strictObject({ entity: z.string(), count: nonNegativeIntSchema })),
  citations: z.array(z.string()),
  answerBlobSha256s: z.array(z.string()),
  latestObservedAt: nullableString,
});
export type VisibilityPromptSummary = z.infer<typeof visibilityPromptSummarySchema>;

/** A batch of samples, or its price when it was a dry run. */
export const visibilityRunBatchResultSchema = z.strictObject({
  dryRun: z.boolean(),
  isCostProofRun: z.boolean(),
  batchId: nullableString,
  engines: z.array(llmEngineSchema),
  promptCount: z.number(),
  samplesPerPrompt: z.number(),
  totalTasks: z.number(),
  estimatedMicros: z.number(),
  actualMicros: z.number(),
  submittedTasks: z.number(),
  cacheHits: z.number(),
  costProofVerified: z.boolean(),
  headroom: spendHeadroomSchema,
  runId: z.number().exactOptional(),
  note: z.string().exactOptional(),
  preview: paidPreviewSchema.exactOptional(),
});

/** The small paid run that shows what one sample really costs, before larger batches are allowed. */
export const visibilityCostProofSchema = z.strictObject({
  verified: z.boolean(),
  verifiedAt: nullableString,
  engines: z.array(llmEngineSchema),
  promptCount: nonNegativeIntSchema,
  sampleCount: nonNegativeIntSchema,
  /** The cost of one sample. */
  observedUnitMicros: nullableMicros,
  totalMicros: microsSchema,
  note: nullableString.exactOptional(),
});
export type VisibilityCostProof = z.infer<typeof visibilityCostProofSchema>;
