/*
 * Reads the reports of a month, writes them as pages into a folder with a provisional name, adds a
 * summary, and renames the folder to the month. The exports are recorded after the rename, so that
 * the records hold paths that last. An error on the way removes the folder, whichever name it has
 * by then. The full answer is kept apart under the job's id, while the job itself returns counts
 * and a short list.
 */
import { randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { createCopiesFolder } from '#engine/backup/copy-stores.ts';
import { renameToNew, saveNewFile } from '#engine/storage/save-new-file.ts';
import type { MonthlyReportExportResult } from '#shared/daemon-registry/monthly-report-export.ts';
import { monthInWords } from '#shared/month-in-words.ts';
import type { JobHelpers } from '../../jobs/job.ts';
import { keepAnswer } from '../../jobs/whole-answers.ts';
import { monthSummary } from './month-summary.ts';
import { readMonthReports } from './read-month-reports.ts';
import { recordReports, type WrittenReport, writeReport } from './written-reports.ts';

export interface MonthExport {
  month: string;
  /** Without any, every client's. */
  siteUids: string[];
  /** Where the month's folder is made. */
  folder: string;
}

const SUMMARY = 'summary.txt';
/** The summary file names all that were left out. */
const MOST_SKIPPED_TOLD = 20;

/**
 * Writes the reports of a month for many clients into a new folder. It gets its name once all of them are there, so that
 * nobody takes half a month for the whole.
 */
export async function exportMonth({ month, siteUids, folder: parent }: MonthExport, helpers: JobHelpers) {
  const { service, jobId, safePoint } = helpers;
  const { reports, skipped } = await readMonthReports(month, siteUids, helpers);
  // Listed before the new folder exists, so it can't name itself. For 2026-11 the pattern takes
  // '2026-11' and '2026-11-2', but no folder that ends in '.partial'.
  const earlierFolders = foldersIn(parent, new RegExp(`^${month}(-\\d+)?$`));
  let folder = join(parent, `${month}.${randomBytes(4).toString('hex')}.partial`);
  const copies = createCopiesFolder(service.stores.layout, folder);
  try {
    mkdirSync(folder, { mode: 0o700 });
    const unfinished: WrittenReport[] = [];
    for (const { site, data } of reports) {
      // A throw here lands in the catch below, which removes the pages written so far.
      safePoint();
      unfinished.push(await writeReport(service, site, data, folder, `${site.slug}.html`));
    }
    const summary = monthSummary(service.stores.workspace, month, unfinished, skipped);
    saveNewFile(folder, SUMMARY, summary);
    // With '2026-11' taken, the folder becomes '2026-11-2', so the name has to be read back.
    // Reassigning it also lets the catch remove the right folder if recording fails.
    folder = renameToNew(folder, month);
    // The paths from `writeReport` still point into the provisional folder.
    const inFolder = (path: string) => join(folder, basename(path));
    const written = unfinished.map((report) => ({ ...report, htmlPath: inFolder(report.htmlPath) }));
    const exportIds = recordReports(service, written);
    const answer: MonthlyReportExportResult = {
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
      summaryPath: inFolder(SUMMARY),
    };
    // Of 35 clients left out, this keeps all, while the result below gives the number 35 and the
    // first 20.
    keepAnswer(jobId, answer);
    return {
      ...answer,
      exported: written.length,
      skipped: skipped.length,
      skippedSites: skipped.slice(0, MOST_SKIPPED_TOLD),
    };
  } catch (error) {
    rmSync(folder, { recursive: true, force: true });
    throw error;
  } finally {
    rmSync(copies, { recursive: true, force: true });
  }
}

/**
 * The pattern must not have the g flag, or `test` would carry its position over from one entry to
 * the next.
 */
function foldersIn(parent: string, name: RegExp): string[] {
  return readdirSync(parent, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && name.test(entry.name))
    .map((entry) => join(parent, entry.name));
}
