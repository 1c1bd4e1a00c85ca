import { z } from 'zod';
import { optionalBoolean } from '#shared/daemon-registry/inputs/building-blocks.ts';
import {
  nullableInt,
  nullableMicros,
  nullableString,
} from '#shared/daemon-registry/outputs/building-blocks.ts';
import {
  prospectSummaryItemSchema,
  prospectAuditResultSchema as serviceAuditResultSchema,
  prospectAuditSummarySchema as serviceAuditSummarySchema,
} from '#shared/daemon-registry/outputs/prospects.ts';
import { gridSizeSchema, intSchema, prospectAuditModeSchema } from '#shared/daemon-registry/primitives.ts';
import { noInput, nonEmptyText, nullableBoolean, textUpTo } from '../building-blocks.ts';
import { call } from '../define.ts';
import { appJobSchema } from '../records/app-job.ts';
import { previewToConfirm } from '../records/paid-preview.ts';
import { siteRecordSchema } from '../records/site-record.ts';

const site = siteRecordSchema.omit({ segmentation: true });

/** A prospective client with what its latest audit found. */
export const prospectSummarySchema = prospectSummaryItemSchema
  .omit({ psiMobileLcpSource: true })
  .strip()
  .extend({
    site,
  });
export type ProspectSummary = z.infer<typeof prospectSummarySchema>;

const auditSummary = serviceAuditSummarySchema.omit({ psiMobileLcpSource: true }).strip();

/** The price of an audit. Once the audit is a job, the figures are null and the job tells the outcome. */
export const prospectAuditResultSchema = z.object({
  dryRun: z.boolean(),
  mode: prospectAuditModeSchema,
  job: appJobSchema.nullable(),
  siteUid: z.string().exactOptional(),
  slug: z.string().exactOptional(),
  runId: intSchema.exactOptional(),
  estimatedMicros: nullableMicros,
  actualMicros: nullableMicros,
  dailyRemainingMicros: nullableInt,
  runCapMicros: nullableInt,
  /** Whether the estimate fits under the caps of a run and of the day. */
  allowed: nullableBoolean,
  pitchHtmlPath: nullableString.exactOptional(),
  pitchPdfPath: nullableString.exactOptional(),
  preview: previewToConfirm,
  summary: auditSummary.exactOptional(),
  paidChecks: serviceAuditResultSchema.shape.paidChecks,
});
export type ProspectAuditResult = z.infer<typeof prospectAuditResultSchema>;

export const prospectCalls = {
  'prospect.list': call(
    'Lists the prospective clients with what their latest audits found.',
    noInput,
    z.object({ prospects: z.array(prospectSummarySchema) }),
  ),
  'prospect.audit': call(
    "Prices an audit of a prospective client's site and the pitch made from it.",
    z.strictObject({
      url: textUpTo(512, 'the website address').min(1),
      businessName: textUpTo(140, 'the business name').exactOptional(),
      trade: textUpTo(120, 'the trade').min(1),
      locality: textUpTo(120, 'the suburb').min(1),
      mode: prospectAuditModeSchema.default('queued'),
      dryRun: z.boolean().default(true),
      gridSize: gridSizeSchema.default(5),
      /** Without a centre there is no map grid. */
      centerLat: z.number().min(-90).max(90).exactOptional(),
      centerLng: z.number().min(-180).max(180).exactOptional(),
      radiusKm: z.number().min(1).max(80).default(10),
      /** Leaves out the paid checks. */
      freeOnly: optionalBoolean,
    }),
    prospectAuditResultSchema,
  ),
  'prospect.promote': call(
    'Makes a prospect a local client. It stays the same site.',
    z.strictObject({
      siteUid: nonEmptyText,
      name: z.string().min(1).max(120).exactOptional(),
      hasGbp: z.boolean().default(true),
      hasLocalGrid: z.boolean().default(true),
    }),
    site,
  ),
};
