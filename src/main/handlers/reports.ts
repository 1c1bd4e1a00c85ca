/*
 * Answers the window's calls about report previews, exports, publications and publish targets,
 * mostly by reshaping the request for the daemon. Exports come back as a job rather than as
 * finished files. Calls that touch files on this computer work from paths the daemon has recorded
 * or from its data folder, and use the host to print or to show them.
 */
import { weeklyDigestPath } from '#engine/reports/weekly-digest-path.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { openRecordedExport } from '../reports/open-recorded-export.ts';
import { recordedFileExists } from '../reports/recorded-file-exists.ts';
import { saveReportPdf } from '../reports/save-report-pdf.ts';
import type { AppHandlerHost, AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';

/** The window names a site and an export, never a file. */
export function reportHandlers(daemon: Daemon, host: AppHandlerHost) {
  return {
    'reports.preview': async ({ siteUid, ...period }) => {
      // Draft verdicts are asked for in the preview only; the export calls below don't send this
      // flag.
      const preview = await daemon.call('reports.preview', {
        siteUid,
        ...sentPeriod(period),
        includeDraftVerdicts: true,
      });
      // The last two fields replace any of the same name in the preview.
      return { ...preview, siteUid, siteName: preview.data.siteName };
    },
    // Writing files takes longer than an answer may, so the window follows the job.
    'reports.export': async ({ siteUid, format, ...period }) => {
      const { job } = await daemon.call('reports.export', {
        siteUid,
        format,
        ...sentPeriod(period),
        async: true,
      });
      return { job };
    },
    'reports.exportMonth': async ({ month, siteUids }) => {
      // An absent or empty list sends no sites key at all: siteUids [] becomes just the month and
      // async.
      const sites = siteUids?.length ? { sites: siteUids } : {};
      const { job } = await daemon.call('reports.exportMonth', { month, ...sites, async: true });
      return { job };
    },
    'reports.list': async ({ siteUid }) => {
      const { exports } = await daemon.call('reports.list', { siteUid });
      // pdf_exists has three states: null when no PDF was recorded, otherwise whether the recorded
      // file is found. Both checks run again on each list call.
      return {
        exports: exports.map((report) => ({
          ...report,
          html_exists: recordedFileExists(report.html_path),
          pdf_exists: report.pdf_path ? recordedFileExists(report.pdf_path) : null,
        })),
      };
    },
    'reports.savePdf': (report) => saveReportPdf(daemon, host.printPdf, report),
    'reports.openExport': (file) => openRecordedExport(daemon, host, file),
    'reports.publications': ({ siteUid, includeUnpublished }) =>
      daemon.call('reports.publications', {
        ...given({ siteUid }),
        ...(includeUnpublished && { includeUnpublished }),
      }),
    'publishTargets.save': ({ id, name, kind, config, secret, siteUid }) =>
      daemon.call('publishTargets.save', {
        ...(id && { id }),
        name,
        kind,
        config,
        // Without a secret, the saved one stays.
        ...(secret && { secret }),
        ...given({ siteUid }),
      }),
    'site.revealWeeklyDigest': async ({ siteUid }) => {
      const digest = await daemon.call('site.weeklyDigest', { siteUid });
      // An answer for another site, one that may not be revealed or one without an end date stops
      // here, before a path is built.
      if (digest.siteUid !== siteUid || !digest.canReveal || !digest.endDate) return { ok: false };
      const { reportsDir } = layoutFor(daemon.getConnectionInfo().dataDir);
      const path = weeklyDigestPath(reportsDir, siteUid, digest.endDate);
      // A null path gives ok false without asking the host to show anything.
      return { ok: path !== null && (await host.showItemInFolder(path)) === '' };
    },
  } satisfies Partial<AppHandlers>;
}

/** A month wins over a number of days. With neither, the service chooses. */
function sentPeriod({ month, periodDays }: { month?: string; periodDays?: number }) {
  // With a month and periodDays 28, only the month is sent. The window's periodDays is the
  // daemon's rangeDays.
  return month ? { month } : given({ rangeDays: periodDays });
}
