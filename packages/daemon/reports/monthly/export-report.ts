/*
 * Reads the data of a report, writes it as a page and records the export, then prints a PDF if the
 * format asks for one. The record comes before the printing, which needs its id.
 */
import type { ReportExportResult } from '#shared/daemon-registry/outputs/report-exports.ts';
import type { JobHelpers } from '../../jobs/job.ts';
import { requireSite } from '../../sites/require-site.ts';
import type { ReportRequest } from './client-report.ts';
import { type PrintedReport, printReport } from './print-report.ts';
import { monthOf, recordReports, writeReport } from './written-reports.ts';

export interface ReportExport extends ReportRequest {
  folder: string;
  format: 'html' | 'pdf' | 'both';
}

/** Writes a client's report as a page that needs nothing else, and prints it when a PDF is asked for. */
export async function exportReport(
  { folder, format, ...request }: ReportExport,
  { service, safePoint }: JobHelpers,
): Promise<ReportExportResult> {
  const data = await service.storeWork.read('clientReport', request);
  safePoint();
  const site = requireSite(service.stores.workspace, request);
  // Gives 'north-2026-11.html' for a month, and 'north-2026-12-02-to-2026-12-08.html' where
  // `monthOf` gives null.
  const month = monthOf(data);
  const { start, end, label: periodLabel } = data.period;
  const written = await writeReport(
    service,
    site,
    data,
    folder,
    `${site.slug}-${month ?? `${start}-to-${end}`}.html`,
  );
  const [exportId] = recordReports(service, [written]);
  const { htmlPath, htmlBytes, htmlSha256 } = written;
  return {
    exportId: exportId!,
    siteUid: site.site_uid,
    siteSlug: site.slug,
    generatedAt: data.generatedAt,
    htmlPath,
    htmlBytes,
    ...(format === 'html' ? NO_PDF : await printReport(service, exportId!, htmlPath)),
    htmlSha256,
    periodLabel,
    month,
  };
}

/**
 * Stands in for the printer's answer when the format is 'html', so that the result has the same
 * fields either way.
 */
const NO_PDF: PrintedReport = { pdfPath: null, pdfBytes: null, pdfFallbackReason: null };
