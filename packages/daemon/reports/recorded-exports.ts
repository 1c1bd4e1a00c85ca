import { resolve } from 'node:path';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { wholePath } from '#engine/storage/whole-path.ts';
import {
  getReportExport,
  listReportExports,
  type ReportExportRow,
  setReportExportPdf,
} from '#engine/storage/workspace/report-exports.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { ReportExportSummary } from '#shared/daemon-registry/outputs/report-exports.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Caller } from '../caller.ts';
import { roomInAnswer } from '../server/record-size.ts';
import type { ServiceContext } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';

type Stores = Pick<ServiceContext['stores'], 'workspace' | 'layout'>;

/** The reports that were exported for a site, or for all, the newest first. Where a PDF lies is for the owner alone. */
export function recordedExports(
  { workspace, layout }: Stores,
  { siteUid, limit }: NonNullable<DaemonInput<'reports.list'>> = {},
  caller: Caller,
): ReportExportSummary[] {
  if (siteUid) requireSite(workspace, { siteUid });
  return listReportExports(workspace, siteUid || null, limit)
    .map((row) => summaryOf(row, layout.reportsDir))
    .map((report) => (caller.role === 'owner' ? report : { ...report, pdf_path: null }))
    .filter(roomInAnswer());
}

function summaryOf(row: ReportExportRow, reportsDir: string): ReportExportSummary {
  const { month, sha256 } = safeJsonObject(row.metadata_json);
  return {
    id: row.id,
    site_uid: row.site_uid,
    format: row.format,
    // Stored as it is seen from there, unless the owner chose another place.
    html_path: row.file_path ? resolve(reportsDir, row.file_path) : '',
    pdf_path: row.pdf_path,
    // The first pages for prospects were kept as files alone.
    html_sha256: row.blob_sha256 ?? (typeof sha256 === 'string' ? sha256 : ''),
    range_days: row.window_days,
    created_at: row.created_at,
    title: row.title,
    month: typeof month === 'string' ? month : null,
  };
}

/** Notes where the PDF of an export lies. Of several, the latest counts. */
export function recordPdf(
  { workspace }: Stores,
  { siteUid, exportId, pdfPath }: DaemonInput<'reports.recordPdf'>,
): DaemonOutput<'reports.recordPdf'> {
  requireSite(workspace, { siteUid });
  if (getReportExport(workspace, exportId)?.site_uid !== siteUid) {
    throw new AppError(
      'not_found',
      'That report export was not found for this site.',
      { siteUid, exportId },
      'Export the report again.',
    );
  }
  const path = wholePath(pdfPath, 'pdfPath');
  const pdfSavedAt = isoUtcNow();
  setReportExportPdf(workspace, exportId, path, pdfSavedAt);
  return { exportId, pdfPath: path, pdfSavedAt };
}
