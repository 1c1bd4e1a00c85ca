/*
 * Describes a report export twice: as the detailed result, with file sizes and the reason for a
 * missing PDF, and as a shorter summary in snake case. Unlisted keys are dropped from both, not
 * refused.
 */
import { z } from 'zod';
import { intSchema } from '../primitives.ts';
import { nullableNumber, nullableString } from './building-blocks.ts';

export const reportExportResultSchema = z.object({
  exportId: z.string(),
  siteUid: z.string(),
  siteSlug: z.string(),
  generatedAt: z.string(),
  htmlPath: z.string(),
  htmlBytes: z.number(),
  pdfPath: nullableString,
  pdfBytes: nullableNumber,
  /** Why there is no PDF. */
  pdfFallbackReason: nullableString,
  htmlSha256: z.string(),
  periodLabel: z.string(),
  /** Null unless the report covers a calendar month. */
  month: nullableString,
});
export type ReportExportResult = z.infer<typeof reportExportResultSchema>;

/**
 * The id is `id` here but `exportId` in the result above, so the two shapes are not
 * interchangeable.
 */
export const reportExportSummarySchema = z.object({
  id: z.string(),
  site_uid: z.string(),
  format: z.string(),
  html_path: z.string(),
  pdf_path: nullableString,
  html_sha256: z.string(),
  range_days: intSchema,
  created_at: z.string(),
  title: z.string(),
  month: nullableString,
});
export type ReportExportSummary = z.infer<typeof reportExportSummarySchema>;
