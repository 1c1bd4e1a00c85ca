import { z } from 'zod';
import { optionalBoolean, optionalString } from './inputs/building-blocks.ts';
import { monthKeySchema } from './month-key.ts';
import { nullableString } from './outputs/building-blocks.ts';

/** The client reports of one month, written as files for many sites at once. */

export const monthlyReportExportInputSchema = z.strictObject({
  month: monthKeySchema,
  /** Site uids. Without them the service chooses the sites. */
  sites: z.array(z.string().min(1)).max(500).exactOptional(),
  outputDir: optionalString,
  idempotencyKey: optionalString,
  async: optionalBoolean,
});

export const monthlyReportExportResultSchema = z.object({
  month: z.string(),
  periodLabel: z.string(),
  folder: z.string(),
  /** Where earlier exports of the same month went. */
  earlierFolders: z.array(z.string()),
  exported: z.array(
    z.object({
      siteUid: z.string(),
      slug: z.string(),
      siteName: z.string(),
      exportId: z.string(),
      htmlPath: z.string(),
      htmlBytes: z.number(),
    }),
  ),
  skipped: z.array(
    z.object({
      siteUid: nullableString,
      slug: z.string(),
      siteName: nullableString,
      reason: z.enum(['not_found', 'not_a_client', 'tracking_not_set_up', 'no_data']),
      detail: z.string(),
    }),
  ),
  summaryPath: z.string(),
});
export type MonthlyReportExportResult = z.infer<typeof monthlyReportExportResultSchema>;
