/*
 * Describes prospects at two levels: a list item built around a full site record, and the outcome
 * of one audit with its costs and findings. The findings have a schema of their own, which the
 * audit result nests as an optional `summary`. All three objects are strict, so an unlisted key
 * makes parsing fail instead of being dropped.
 */
import { z } from 'zod';
import { paidPreviewSchema } from '../paid-preview.ts';
import { intSchema, prospectAuditModeSchema, psiMetricSourceSchema } from '../primitives.ts';
import { nullableCount, nullableInt, nullableNumber, nullableString } from './building-blocks.ts';
import { siteRecordSchema } from './sites.ts';
import { spendHeadroomSchema } from './spend.ts';

/** A prospective client with what its latest audit found. */
export const prospectSummaryItemSchema = z.strictObject({
  site: siteRecordSchema,
  lastRunAt: nullableString,
  httpStatus: nullableInt,
  psiMobileLcpMs: nullableNumber,
  psiMobileLcpSource: psiMetricSourceSchema.nullable().exactOptional(),
  mapsTop3Count: nullableInt,
  mapsTotalPins: nullableInt,
  aioCitedCount: nullableCount,
  latestPitchPath: nullableString,
  latestPitchExportId: nullableString.exactOptional(),
  latestPitchPdfPath: nullableString.exactOptional(),
  latestPitchAt: nullableString.exactOptional(),
});
export type ProspectSummaryItem = z.infer<typeof prospectSummaryItemSchema>;

/**
 * The first five fields are required text, while most measurements may be null, so a figure that
 * is missing stays distinct from a real zero. `psiMobileLcpSource` may be left out, null or set,
 * but a key present with `undefined` is refused.
 */
export const prospectAuditSummarySchema = z.strictObject({
  url: z.string(),
  domain: z.string(),
  businessName: z.string(),
  trade: z.string(),
  locality: z.string(),
  httpStatus: nullableInt,
  title: nullableString,
  h1: nullableString,
  psiMobileLcpMs: nullableNumber,
  psiMobileLcpSource: psiMetricSourceSchema.nullable().exactOptional(),
  psiMobileCls: nullableNumber,
  psiMobileInpMs: nullableNumber,
  mapsTop3Count: nullableInt,
  mapsTotalPins: nullableInt,
  aioCheckedCount: intSchema,
  aioPresentCount: nullableInt,
  aioCitedCount: nullableInt,
  issues: z.array(z.string()),
  generatedAt: z.string(),
});
export type ProspectAuditSummary = z.infer<typeof prospectAuditSummarySchema>;

/** An audit of a prospective client's site, or its price when it was a dry run. */
export const prospectAuditResultSchema = z.strictObject({
  dryRun: z.boolean(),
  mode: prospectAuditModeSchema,
  siteUid: z.string().exactOptional(),
  slug: z.string().exactOptional(),
  runId: z.number().exactOptional(),
  estimatedMicros: z.number(),
  actualMicros: z.number(),
  headroom: spendHeadroomSchema,
  pitchHtmlPath: nullableString.exactOptional(),
  pitchPdfPath: nullableString.exactOptional(),
  summary: prospectAuditSummarySchema.exactOptional(),
  preview: paidPreviewSchema.exactOptional(),
  /** Whether paid checks were part of the audit. */
  paidChecks: z.enum(['included', 'free_only', 'not_set_up']).exactOptional(),
});
/**
 * Nothing ties `dryRun` to the optional fields: a result with neither `summary` nor `preview`
 * parses either way, so test each for presence before reading it. Both cost figures are required,
 * even on a dry run.
 */
export type ProspectAuditResult = z.infer<typeof prospectAuditResultSchema>;
