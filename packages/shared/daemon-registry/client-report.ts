/*
 * Zod schemas, and the types inferred from them, for a client report and the note kept with it.
 * The window and release schemas are nested in the report data, and a preview wraps that data
 * together with its rendered HTML. Saving a note has its own input and result and carries none of
 * the report data.
 */
import { z } from 'zod';
import { enquiryPeriodSchema, enquirySummarySchema, timeZoneSourceSchema } from './enquiry-summary.ts';
import { monthKeySchema } from './month-key.ts';
import { nullableNumber, nullableString } from './outputs/building-blocks.ts';
import { releaseVerdictSchema } from './primitives.ts';

/** What a client reads about a period: enquiries, releases with their verdicts, dated notes and search figures. */

export const clientReportSearchWindowSchema = z.object({
  label: z.string(),
  start: z.string(),
  end: z.string(),
  clicks: nullableNumber,
  impressions: nullableNumber,
  knownDays: z.number(),
  totalDays: z.number(),
});
export type ClientReportSearchWindow = z.infer<typeof clientReportSearchWindowSchema>;

/**
 * Null can stand at two levels: the whole evidence object may be null, or it may be there with
 * single dates and click counts null. Code that reads it has to handle both.
 */
const reportedReleaseSchema = z.object({
  date: z.string(),
  label: z.string(),
  notes: nullableString,
  verdict: releaseVerdictSchema.nullable(),
  readyDate: nullableString,
  evidence: z
    .object({
      windowDays: z.number(),
      preStart: nullableString,
      preEnd: nullableString,
      postStart: nullableString,
      postEnd: nullableString,
      preClicks: nullableNumber,
      postClicks: nullableNumber,
    })
    .nullable(),
});
export type ReportedRelease = z.infer<typeof reportedReleaseSchema>;

export const clientReportDataSchema = z.object({
  siteName: z.string(),
  domain: z.string(),
  period: enquiryPeriodSchema,
  timeZoneSource: timeZoneSourceSchema,
  generatedAt: z.string(),
  /** The owner's words for the month. */
  note: nullableString,
  enquiries: z.object({
    current: enquirySummarySchema,
    previous: enquirySummarySchema,
    lastYear: enquirySummarySchema,
  }),
  releases: z.array(reportedReleaseSchema),
  timelineNotes: z.array(z.object({ date: z.string(), text: z.string() })),
  search: z.object({
    current: clientReportSearchWindowSchema,
    previous: clientReportSearchWindowSchema,
    dataThrough: nullableString,
    note: nullableString,
  }),
});
export type ClientReportData = z.infer<typeof clientReportDataSchema>;

export const reportPreviewResultSchema = z.object({
  html: z.string(),
  generatedAt: z.string(),
  data: clientReportDataSchema,
  /** The month whose note the report shows. */
  noteMonth: z.string(),
});
export type ReportPreviewResult = z.infer<typeof reportPreviewResultSchema>;

/**
 * A strict object, so an unknown key is refused and not dropped. An empty note passes, and so does
 * one of 20,000 characters; 20,001 is refused. The note cannot be null or left out.
 */
export const reportSaveNoteInputSchema = z.strictObject({
  siteUid: z.string(),
  month: monthKeySchema,
  note: z.string().max(20_000),
});

/**
 * Unlike the input, the note here may be null, and the month is a plain string whose form is not
 * checked again.
 */
export const reportSaveNoteResultSchema = z.object({
  siteUid: z.string(),
  month: z.string(),
  note: nullableString,
});
