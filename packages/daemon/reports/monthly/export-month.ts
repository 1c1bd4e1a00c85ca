import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { createNewFolder, saveNewFile } from '#engine/storage/save-new-file.ts';
import type { MonthlyReportExportResult } from '#shared/daemon-registry/monthly-report-export.ts';
import { monthInWords } from '#shared/month-in-words.ts';
import type { JobHelpers } from '../../jobs/job.ts';
import { keepAnswer } from '../../jobs/whole-answers.ts';
import { readMonthReports } from './month-reports.ts';
import { monthSummary } from './month-summary.ts';
import { recordReports, type WrittenReport, writeReport } from './written-reports.ts';

export interface MonthExport {
  month: string;
  /** Without any, every client's. */
  siteUids: string[];
  /** Where the month's folder is made. */
  folder: string;
}

/** The summary file names all that were left out. */
const MOST_SKIPPED_TOLD = 20;

/**
 * Writes the reports of a month for many clients into a new folder. All figures are read first. The files then take a
 * moment, and stay only when all of them are there, so that nobody takes half a month for the whole.
 */
export async function exportMonth({ month, siteUids, folder: parent }: MonthExport, helpers: JobHelpers) {
  const { service, jobId, safePoint } = helpers;
  const { reports, skipped } = await readMonthReports(month, siteUids, helpers);
  const earlierFolders = foldersOf(month, parent);
  const folder = createNewFolder(parent, month);
  try {
    const written: WrittenReport[] = [];
    for (const { site, data } of reports) {
      safePoint();
      written.push(await writeReport(service, site, data, folder, `${site.slug}.html`));
    }
    const summaryPath = saveNewFile(
      folder,
      'summary.txt',
      monthSummary(service.stores.workspace, month, written, skipped),
    );
    const exportIds = recordReports(service, written);
    keepAnswer(jobId, {
      month,
      periodLabel: monthInWords(month),
      folder,
      earlierFolders,
      exported: written.map(({ site, htmlPath, htmlBytes }, at) => ({
        siteUid: site.site_uid,
        slug: site.slug,
        siteName: site.name,
        exportId: exportIds[at]!,
        htmlPath,
        htmlBytes,
      })),
      skipped,
      summaryPath,
    } satisfies MonthlyReportExportResult);
    return {
      month,
      folder,
      exported: written.length,
      skipped: skipped.length,
      skippedSites: skipped.slice(0, MOST_SKIPPED_TOLD),
      summaryPath,
    };
  } catch (error) {
    rmSync(folder, { recursive: true, force: true });
    throw error;
  }
}

function foldersOf(month: string, parent: string): string[] {
  return readdirSync(parent, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && /^\d{4}-\d\d(-\d+)?$/.test(entry.name))
    .filter(({ name }) => name.startsWith(month))
    .map(({ name }) => join(parent, name));
}
