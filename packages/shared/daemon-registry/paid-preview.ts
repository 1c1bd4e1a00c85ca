import { z } from 'zod';
import { optionalBoolean, optionalString } from './inputs/building-blocks.ts';
import { nullableInt, nullableNumber, nullableString } from './outputs/building-blocks.ts';
import { gridSizeSchema, intSchema, llmEngineSchema, microsSchema } from './primitives.ts';

/**
 * Paid work is priced before it runs: a dry run leaves a preview, and confirming the preview sends exactly the
 * request that was priced. Costs are in micro-dollars.
 */

/** Queued tasks are picked up later; live ones are answered at once, and cost more. */
export const paidRunModeSchema = z.enum(['queued', 'live']);

const serpPayloadSchema = z.object({
  kind: z.literal('serp'),
  mode: paidRunModeSchema,
  languageCode: z.string(),
  /** Fetch the AI Overview too. */
  loadAio: z.boolean(),
  /** The domain to find in the results. */
  targetDomain: nullableString,
  queries: z.array(
    z.object({
      keyword: z.string(),
      locationCode: z.number(),
      locationName: nullableString,
      label: nullableString,
      /** The tracked target it checks, when it is one. */
      targetId: nullableNumber,
    }),
  ),
});

const mapsGridPayloadSchema = z.object({
  kind: z.literal('maps_grid'),
  mode: paidRunModeSchema,
  keyword: z.string(),
  languageCode: z.string(),
  centerLat: z.number(),
  centerLng: z.number(),
  gridSize: gridSizeSchema,
  radiusKm: z.number(),
  locationId: nullableString,
  /** How the business's own listing is recognised. */
  targetCid: nullableString,
  targetPlaceId: nullableString,
  targetDomain: nullableString,
  isSabHiddenAddress: z.boolean(),
});

const keywordsPayloadSchema = z.object({
  kind: z.literal('keywords'),
  keywords: z.array(z.string()),
  locationCode: z.number(),
  languageCode: z.string(),
});

const backlinksPayloadSchema = z.object({ kind: z.literal('backlinks'), target: z.string() });

const llmVisibilityPayloadSchema = z.object({
  kind: z.literal('llm_visibility'),
  prompts: z.array(z.string()),
  engines: z.array(llmEngineSchema),
  /** Answers for each prompt and engine. */
  samples: z.number(),
  locationCode: z.number(),
  languageCode: z.string(),
  forceWebSearch: z.boolean(),
  /** The small run that proves the cost before larger batches. */
  isCostProofRun: z.boolean(),
  submitOnly: z.boolean(),
});

const prospectAuditPayloadSchema = z.object({
  kind: z.literal('prospect_audit'),
  url: z.string(),
  domain: z.string(),
  mode: paidRunModeSchema,
  queries: z.array(z.string()),
  gridSize: gridSizeSchema,
  /** Without a centre there is no map grid. */
  centerLat: nullableNumber,
  centerLng: nullableNumber,
  radiusKm: nullableNumber,
  businessName: nullableString,
  trade: nullableString,
  locality: nullableString,
  locationCode: nullableNumber,
});

/** What a paid run sends, word for word. */
export const paidRunPayloadSchema = z.discriminatedUnion('kind', [
  serpPayloadSchema,
  mapsGridPayloadSchema,
  keywordsPayloadSchema,
  backlinksPayloadSchema,
  llmVisibilityPayloadSchema,
  prospectAuditPayloadSchema,
]);
export type PaidRunPayload = z.infer<typeof paidRunPayloadSchema>;

export const paidPreviewMethodSchema = z.enum([
  'runs.dfs',
  'geoGrid.run',
  'visibility.runBatch',
  'prospect.audit',
]);
export type PaidPreviewMethod = z.infer<typeof paidPreviewMethodSchema>;

/** The caps as they stood when the run was priced. A site's are null when it has none, or the run has no site. */
export const paidPreviewCapsSchema = z.object({
  runCapMicros: intSchema,
  /** Counted by UTC day, what is reserved included. */
  dailyCapMicros: intSchema,
  dailySpentMicros: intSchema,
  dailyRemainingMicros: intSchema,
  siteMonthlyCapMicros: nullableInt,
  siteMonthSpentMicros: nullableInt,
  siteMonthlyRemainingMicros: nullableInt,
  /** The caps this run would go over. */
  exceeds: z.array(z.enum(['run', 'daily', 'site_monthly'])),
});
export type PaidPreviewCaps = z.infer<typeof paidPreviewCapsSchema>;

export const paidPreviewSchema = z.object({
  previewId: z.string(),
  method: paidPreviewMethodSchema,
  siteUid: nullableString,
  payload: paidRunPayloadSchema,
  estimatedMicros: microsSchema,
  createdAt: z.string(),
  /** From then on it can no longer be confirmed. */
  expiresAt: z.string(),
  caps: paidPreviewCapsSchema,
});
export type PaidPreview = z.infer<typeof paidPreviewSchema>;

export const paidConfirmInputSchema = z.strictObject({
  previewId: z.string().min(1).max(100),
  async: optionalBoolean,
  idempotencyKey: optionalString,
});
