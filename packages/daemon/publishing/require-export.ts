import { getReportExport, type ReportExportRow } from '#engine/storage/workspace/report-exports.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { requireSite } from '../sites/require-site.ts';

/** An export of a site that is there. */
export function requireExport(workspace: WorkspaceStore, reportId: string): ReportExportRow {
  const report = getReportExport(workspace, reportId);
  if (!report) throw new AppError('not_found', 'There is no such report export.', { reportId });
  requireSite(workspace, { siteUid: report.site_uid });
  return report;
}
