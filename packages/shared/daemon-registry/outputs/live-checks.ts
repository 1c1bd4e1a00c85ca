import { z } from 'zod';
import { intSchema, nonNegativeIntSchema } from '../primitives.ts';
import { nullableInt, nullableString } from './building-blocks.ts';

/** What a page looks like to a visitor right now. */
export const canaryVerifyResultSchema = z.strictObject({
  url: z.string(),
  /** Where the redirects ended; null when they led nowhere. */
  finalUrl: nullableString,
  checkedAtUtc: z.string(),
  passed: z.boolean(),
  /** Null when nothing answered. */
  httpStatus: nullableInt,
  redirectHops: intSchema,
  hasH1: z.boolean(),
  hasNav: z.boolean(),
  /** A call to action. */
  hasCta: z.boolean(),
  /** The page has text before any script has run. */
  rawHtmlTextOk: z.boolean(),
  canonicalUrl: nullableString,
  canonicalValid: z.boolean(),
  jsonLdTypes: z.array(z.string()),
  deadAssets: z.array(
    z.strictObject({
      url: z.string(),
      kind: z.string(),
      status: nullableInt,
      error: z.string().exactOptional(),
    }),
  ),
  /** The AI crawlers that the site's robots rules shut out. */
  robotsAiBlocked: z.array(z.string()),
  checks: z.array(z.strictObject({ name: z.string(), passed: z.boolean(), detail: z.string() })),
  /** The URL inspection that was booked to follow. */
  scheduledInspectionId: nullableString,
  scheduledInspectionDueAt: nullableString,
});
export type CanaryVerifyResult = z.infer<typeof canaryVerifyResultSchema>;

/** What Google says it knows of some pages, or when it will be asked. */
export const urlInspectionRunResultSchema = z.strictObject({
  siteUid: z.string(),
  scheduled: z.boolean(),
  inspectionId: nullableString,
  dueAt: nullableString,
  results: z.array(
    z.strictObject({
      url: z.string(),
      verdict: nullableString,
      coverageState: nullableString,
      indexingState: nullableString,
      googleCanonical: nullableString,
      userCanonical: nullableString,
      /** Google chose another canonical address than the page declares. */
      canonicalDrift: z.boolean(),
      /** Why this page was not inspected. */
      error: z.string().exactOptional(),
    }),
  ),
  quotaUsedToday: nonNegativeIntSchema,
  quotaDailyLimit: nonNegativeIntSchema,
});
export type UrlInspectionRunResult = z.infer<typeof urlInspectionRunResultSchema>;

/** A URL inspection that is booked for later, or was. */
export const scheduledUrlInspectionSchema = z.strictObject({
  id: z.string(),
  site_uid: z.string(),
  work_order_id: nullableString,
  urls_json: z.string(),
  due_at: z.string(),
  status: z.enum(['pending', 'completed', 'failed']),
  result_json: nullableString,
  created_at: z.string(),
  completed_at: nullableString,
  /** Why it failed or was put off. */
  note: nullableString.exactOptional(),
});
export type ScheduledUrlInspection = z.infer<typeof scheduledUrlInspectionSchema>;
