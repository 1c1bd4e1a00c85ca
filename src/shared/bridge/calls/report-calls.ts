import { z } from 'zod';
import {
  reportPreviewResultSchema,
  reportSaveNoteResultSchema,
} from '#shared/daemon-registry/client-report.ts';
import { monthKeySchema } from '#shared/daemon-registry/month-key.ts';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { reportExportSummarySchema } from '#shared/daemon-registry/outputs/report-exports.ts';
import { intSchema } from '#shared/daemon-registry/primitives.ts';
import { nonEmptyText, nullableBoolean, oneSite } from '../building-blocks.ts';
import { call } from '../define.ts';
import { startedJob } from '../records/app-job.ts';

export const reportPreviewSchema = reportPreviewResultSchema.extend({
  siteUid: z.string(),
  siteName: z.string(),
});

/** A recorded export, with whether its files are still where they were saved; null when nobody looked. */
export const reportExportItemSchema = reportExportSummarySchema.omit({ html_sha256: true }).extend({
  title: z.string().exactOptional(),
  month: nullableString.exactOptional(),
  html_exists: nullableBoolean.exactOptional(),
  pdf_exists: nullableBoolean.exactOptional(),
});
export type ReportExportItem = z.infer<typeof reportExportItemSchema>;

/** The days count only without a month. */
const period = {
  month: monthKeySchema.exactOptional(),
  periodDays: z.int().min(7).max(365).exactOptional(),
};

/**
 * The reports that clients read. The window names a site and an export, never a file: only files recorded for that
 * export are printed or opened.
 */
export const reportCalls = {
  'reports.preview': call(
    "Builds a site's report without writing a file.",
    z.strictObject({ siteUid: nonEmptyText, ...period }),
    reportPreviewSchema,
  ),
  'reports.export': call(
    "Starts to write a site's report into a file. Its PDF is made by `reports.savePdf`.",
    z.strictObject({
      siteUid: nonEmptyText,
      format: z.enum(['html', 'pdf', 'both']).default('html'),
      ...period,
    }),
    startedJob,
  ),
  'reports.exportMonth': call(
    "Starts to write one month's reports of the given client sites, or of all, into a new folder.",
    z.strictObject({ month: monthKeySchema, siteUids: z.array(nonEmptyText).max(500).exactOptional() }),
    startedJob,
  ),
  'reports.list': call(
    "Lists a site's exported reports.",
    oneSite,
    z.object({ exports: z.array(reportExportItemSchema) }),
  ),
  'reports.savePdf': call(
    'Prints an exported report to a PDF beside its file, replacing none.',
    z.strictObject({ siteUid: nonEmptyText, exportId: nonEmptyText }),
    z.object({
      pdfPath: z.string(),
      bytes: intSchema,
      /** The PDF is saved either way; the note says why the list of exports will not show it. */
      recorded: z.boolean().exactOptional(),
      note: nullableString.exactOptional(),
    }),
  ),
  'reports.openExport': call(
    "Opens an exported report, or its PDF, with the system's own program.",
    z.strictObject({
      siteUid: nonEmptyText,
      exportId: z.string().min(1).max(200),
      format: z.enum(['html', 'pdf']).default('html'),
    }),
    /** The message says why nothing was opened. */
    z.object({ opened: z.boolean(), message: nullableString }),
  ),
  'reports.saveNote': call(
    "Keeps the owner's words for one month's report. An empty text removes them.",
    z.strictObject({ siteUid: nonEmptyText, month: monthKeySchema, note: z.string().max(1_500) }),
    reportSaveNoteResultSchema,
  ),
};
