import { z } from 'zod';
import { siteSelector } from './inputs/building-blocks.ts';
import { monthKeySchema } from './month-key.ts';
import { nullableNumber, nullableString } from './outputs/building-blocks.ts';
import { positiveIntSchema } from './primitives.ts';

/** Enquiries counted over a period. A figure that cannot be counted is null, never 0. */

/** Where the time zone that a period is counted in comes from. */
export const timeZoneSourceSchema = z.enum(['site', 'owner_setting', 'computer', 'fallback_utc']);
export type TimeZoneSource = z.infer<typeof timeZoneSourceSchema>;

export const enquiryPeriodSchema = z.object({
  kind: z.enum(['month', 'days', 'all']),
  start: nullableString,
  end: nullableString,
  timeZone: z.string(),
  /** The period in words. */
  label: z.string(),
});
export type EnquiryPeriod = z.infer<typeof enquiryPeriodSchema>;

/** What the won jobs of one currency are worth. */
export const enquiryValueSchema = z.object({
  currency: z.string(),
  cents: z.number(),
  /** The won jobs that have a value. */
  jobs: z.number(),
});
export type EnquiryValue = z.infer<typeof enquiryValueSchema>;

export const enquirySummarySchema = z.object({
  period: enquiryPeriodSchema,
  timeZoneSource: timeZoneSourceSchema,
  status: z.enum(['counted', 'not_set_up', 'not_synced', 'before_tracking']),
  /** Whether tracking covers the whole period. */
  coverage: z.enum(['full', 'partial']).nullable(),
  trackedFrom: nullableString,
  countedThrough: nullableString,
  received: nullableNumber,
  qualified: nullableNumber,
  won: nullableNumber,
  lost: nullableNumber,
  awaitingVerdict: nullableNumber,
  spam: nullableNumber,
  excludedTests: nullableNumber,
  excludedDuplicates: nullableNumber,
  wonValue: z.array(enquiryValueSchema),
  wonWithoutValue: nullableNumber,
  note: nullableString,
  asOf: nullableString,
  /** The version of the counting rules. */
  rulesVersion: z.string(),
});
export type EnquirySummary = z.infer<typeof enquirySummarySchema>;

export const enquirySummaryInputSchema = z.strictObject({
  ...siteSelector,
  month: monthKeySchema.exactOptional(),
  days: positiveIntSchema.max(366).exactOptional(),
});

export const enquirySummaryResultSchema = z.object({
  siteUid: z.string(),
  siteName: z.string(),
  timeZone: z.string(),
  timeZoneSource: timeZoneSourceSchema,
  today: z.string(),
  current: enquirySummarySchema,
  previous: enquirySummarySchema,
  lastYear: enquirySummarySchema,
  /** The counting rules in plain sentences. */
  rules: z.array(z.string()),
  rulesVersion: z.string(),
});
export type EnquirySummaryResult = z.infer<typeof enquirySummaryResultSchema>;
