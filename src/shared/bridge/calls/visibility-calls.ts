/*
 * Declares the bridge calls that list AI-assistant samples, price batches of them, keep
 * hand-copied answers and read stored evidence. Each entry gives `call` a description, an input
 * schema and a result schema. Inputs are strict, so a misspelt field is refused, and defaults are
 * filled in while parsing: a batch sent without `dryRun` stays a dry run. Results are built from
 * the service's own schemas turned to stripping, so a field that the bridge doesn't name is
 * dropped instead of failing the answer.
 */
import { z } from 'zod';
import {
  nullableCount,
  nullableInt,
  nullableMicros,
  nullableString,
} from '#shared/daemon-registry/outputs/building-blocks.ts';
import {
  visibilityPromptSummarySchema as servicePromptSummarySchema,
  visibilitySampleSchema as serviceSampleSchema,
  visibilityCostProofSchema,
} from '#shared/daemon-registry/outputs/visibility.ts';
import {
  llmEngineSchema,
  manualVisibilityEngineSchema,
  nonNegativeIntSchema,
  positiveIntSchema,
  visibilityEngineSchema,
} from '#shared/daemon-registry/primitives.ts';
import { nonEmptyText, nullableBoolean, textUpTo } from '../building-blocks.ts';
import { call } from '../define.ts';
import { appJobSchema } from '../records/app-job.ts';
import { previewToConfirm } from '../records/paid-preview.ts';

/** What small batches showed that one sample costs. */
export const llmCostProofSchema = visibilityCostProofSchema.strip();

/** One answer of an AI assistant. */
export const visibilitySampleSchema = serviceSampleSchema.strip().extend({
  batch_evidence: serviceSampleSchema.shape.batch_evidence.unwrap().strip().exactOptional(),
});
/**
 * `batch_evidence` is either absent or an object. The schema unwraps the service's field to reach
 * the object inside, strips that, then makes it optional again in the exact sense, so a key that
 * is present but undefined is refused.
 */
export type VisibilitySample = z.infer<typeof visibilitySampleSchema>;

/**
 * Taken out of the service's array because `strip()` works on one level only. Stripping the
 * summary alone would leave the competitors inside it with whatever rule on unknown fields they
 * had before.
 */
const competitor = servicePromptSummarySchema.shape.topCompetitors.element;

/** The samples of one prompt and engine, summed up. */
export const visibilityPromptSummarySchema = servicePromptSummarySchema.strip().extend({
  topCompetitors: z.array(competitor.strip()),
});
/**
 * Inferred from the schema, so a field that the service adds to its summary shows up here without
 * an edit. `topCompetitors` is the one field that the bridge replaces.
 */
export type VisibilityPromptSummary = z.infer<typeof visibilityPromptSummarySchema>;

/**
 * Shared by 'visibility.runBatch' and 'visibility.importManual', so a new limit here changes both.
 * The batch multiplies it: 30 prompts to the two default engines, 3 samples each, come to 30 × 2 ×
 * 3 = 180 samples.
 */
const prompt = textUpTo(300, 'each prompt').min(1);

/** What AI assistants say about a site, and the saved answers behind any figure. */
export const visibilityCalls = {
  'visibility.list': call(
    "Lists a site's samples, sums them up and tells what a sample costs.",
    z.strictObject({
      siteUid: nonEmptyText,
      engine: visibilityEngineSchema.exactOptional(),
      limit: z.int().min(1).max(500).exactOptional(),
    }),
    z.object({
      summaries: z.array(visibilityPromptSummarySchema),
      samples: z.array(visibilitySampleSchema),
      costProof: llmCostProofSchema,
    }),
  ),
  'visibility.runBatch': call(
    'Prices a batch of samples: every prompt to every engine, several times each.',
    z.strictObject({
      siteUid: nonEmptyText,
      prompts: z.array(prompt).min(1).max(30, 'Enter at most 30 prompts at once.'),
      engines: z.array(llmEngineSchema).min(1).default(['chatgpt', 'gemini']),
      samples: z.int().min(1).max(5).default(3),
      locationCode: positiveIntSchema.exactOptional(),
      dryRun: z.boolean().default(true),
      /** The small batch that shows what a sample costs. */
      isCostProofRun: z.boolean().default(false),
    }),
    /** Once the batch is a job, the figures are null and the job tells the outcome. */
    z.object({
      dryRun: z.boolean(),
      isCostProofRun: z.boolean(),
      job: appJobSchema.nullable(),
      batchId: nullableString,
      engines: z.array(llmEngineSchema),
      promptCount: nullableCount,
      samplesPerPrompt: positiveIntSchema.nullable(),
      totalTasks: nullableCount,
      submittedTasks: nullableCount,
      cacheHits: nullableCount,
      estimatedMicros: nullableMicros,
      actualMicros: nullableMicros,
      costProofVerified: nullableBoolean,
      dailyRemainingMicros: nullableInt,
      runCapMicros: nullableInt,
      allowed: nullableBoolean,
      note: nullableString.exactOptional(),
      preview: previewToConfirm,
    }),
  ),
  'visibility.importManual': call(
    'Keeps an answer that the owner copied by hand as a sample.',
    z.strictObject({
      siteUid: nonEmptyText,
      engine: manualVisibilityEngineSchema,
      prompt,
      answerText: textUpTo(64_000, 'the answer').min(1),
      citations: z
        .array(textUpTo(512, 'each cited address'))
        .max(40, 'Enter at most 40 cited addresses.')
        .default([]),
    }),
    z.object({ sample: visibilitySampleSchema, summary: visibilityPromptSummarySchema }),
  ),
  'evidence.read': call(
    'Reads a stretch of a stored page or answer. It is shown as plain text only.',
    z.strictObject({
      sha256: z.string().regex(/^[a-f0-9]{64}$/i),
      /** In bytes, like the limit. */
      offset: nonNegativeIntSchema.default(0),
      limit: z.int().min(64).max(16_384).default(4_096),
    }),
    z.object({
      sha256: z.string(),
      content: z.string(),
      totalBytes: nonNegativeIntSchema,
      hasMore: z.boolean(),
    }),
  ),
};
