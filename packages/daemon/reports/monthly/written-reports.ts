import { rmSync } from 'node:fs';
import { relative } from 'node:path';
import { isInside } from '#engine/storage/is-inside.ts';
import { saveNewFile } from '#engine/storage/save-new-file.ts';
import { recordReportExport } from '#engine/storage/workspace/report-exports.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { monthlyDocument } from '#shared/reports/monthly/monthly-document.ts';
import { saveEvidence } from '../../evidence/save-evidence.ts';
import type { Stored } from '../../service-context.ts';
import { paperFonts } from '../paper-fonts.ts';
import { requireBranding } from '../require-branding.ts';
import type { ClientReport } from './client-report.ts';

/** A report that lies on the disk and is still to be recorded. */
export interface WrittenReport {
  site: SiteRow;
  data: ClientReport;
  htmlPath: string;
  htmlBytes: number;
  /** The hash of the file, and of the same page among the evidence, from where it gets into backups. */
  htmlSha256: string;
  brandingRevision: string;
}

export async function writeReport(
  { stores }: Stored,
  site: SiteRow,
  data: ClientReport,
  folder: string,
  fileName: string,
): Promise<WrittenReport> {
  const { workspace, layout } = stores;
  const { brand, revision } = requireBranding(workspace, site.site_uid);
  const html = monthlyDocument(data, brand, paperFonts(data, brand));
  const htmlSha256 = await saveEvidence(layout, html);
  return {
    site,
    data,
    htmlPath: saveNewFile(folder, fileName, html),
    htmlBytes: Buffer.byteLength(html),
    htmlSha256,
    brandingRevision: revision,
  };
}

/** Records reports, all or none, and answers the ids of their exports. Files that can't be recorded are deleted. */
export function recordReports({ stores }: Stored, reports: readonly WrittenReport[]): string[] {
  const { workspace, layout } = stores;
  try {
    return joinWrites(workspace.db, () =>
      reports.map(({ site: { site_uid: siteUid }, data, ...file }) => {
        if (requireBranding(workspace, siteUid).revision !== file.brandingRevision)
          throw brandingChanged(siteUid);
        const { brandingRevision } = file;
        const { id } = recordReportExport(workspace, {
          siteUid,
          format: 'html',
          title: `${data.siteName}, ${data.period.label}`,
          filePath: storedPath(file.htmlPath, layout.reportsDir),
          blobSha256: file.htmlSha256,
          windowDays: data.search.current.totalDays,
          metadata: { month: monthOf(data), brandingRevision, verdicts: data.verdicts },
        });
        return id;
      }),
    );
  } catch (error) {
    for (const { htmlPath } of reports) rmSync(htmlPath, { force: true });
    throw error;
  }
}

/** As it is seen from the reports folder, when it is in there: the data folder may be moved. */
function storedPath(path: string, reportsDir: string): string {
  return isInside(path, reportsDir) ? relative(reportsDir, path) : path;
}

/** The month that a report covers, such as "2026-11". Null for one about some days. */
export function monthOf({ period }: ClientReport): string | null {
  return period.kind === 'month' ? period.start!.slice(0, 7) : null;
}

function brandingChanged(siteUid: string): AppError {
  return new AppError(
    'conflict',
    'The report branding was changed meanwhile, so nothing was exported.',
    { reason: 'branding_changed', siteUid },
    'Export it again.',
  );
}
