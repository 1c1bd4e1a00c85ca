import type { MonthlyReportExportResult } from '#shared/daemon-registry/monthly-report-export.ts';
import { actorOf } from '../caller.ts';
import { wholeAnswer } from '../jobs/whole-answers.ts';
import { listPublications } from '../publishing/list-publications.ts';
import { publishReport } from '../publishing/publish-report.ts';
import { unpublishReport } from '../publishing/unpublish-report.ts';
import { exportFolder } from '../reports/export-folder.ts';
import { previewReport } from '../reports/monthly/preview-report.ts';
import { saveNote } from '../reports/monthly/save-note.ts';
import { recordedExports, recordPdf } from '../reports/recorded-exports.ts';
import { reportBranding, saveReportBranding } from '../reports/report-branding.ts';
import { requireBranding } from '../reports/require-branding.ts';
import type { Handlers } from '../server/handler.ts';
import { requireSite } from '../sites/require-site.ts';

export const reportHandlers = {
  'reports.preview': ({ siteUid, slug, ...asked }, service) => {
    const site = requireSite(service.stores.workspace, { siteUid, slug });
    return previewReport(service, { siteUid: site.site_uid, ...asked });
  },
  'reports.export': async (input, service, caller) => {
    const {
      siteUid: uid,
      slug,
      outputDir,
      idempotencyKey,
      async: isAsync,
      format = 'html',
      ...asked
    } = input;
    const { workspace } = service.stores;
    const { site_uid: siteUid } = requireSite(workspace, { siteUid: uid, slug });
    requireBranding(workspace, siteUid);
    const started = service.jobs.start('report_export', {
      payload: { siteUid, ...asked, format, folder: exportFolder(service.stores.layout, outputDir) },
      actor: actorOf(caller),
      siteUid,
      idempotencyKey,
    });
    return isAsync ? started : service.jobs.finished(started);
  },
  'reports.exportMonth': async (input, service, caller) => {
    const { month, sites: siteUids = [], outputDir, idempotencyKey, async: isAsync } = input;
    const started = service.jobs.start('report_month_export', {
      payload: { month, siteUids, folder: exportFolder(service.stores.layout, outputDir) },
      actor: actorOf(caller),
      idempotencyKey,
    });
    return wholeAnswer<MonthlyReportExportResult>(service, started, isAsync);
  },
  'reports.list': (input, { stores }, caller) => ({ exports: recordedExports(stores, input, caller) }),
  'reports.recordPdf': (input, { stores }) => recordPdf(stores, input),
  'reports.saveNote': (input, { stores }) => saveNote(stores.workspace, input),
  'reports.getBranding': (input, { stores: { workspace } }) =>
    reportBranding(workspace, input?.siteUid ?? null, input?.preview),
  'reports.saveBranding': ({ siteUid = null, branding, expectedRevision }, { stores: { workspace } }) =>
    saveReportBranding(workspace, siteUid, branding, expectedRevision),
  'reports.publish': (input, service) => publishReport(service, input),
  'reports.publications': (input, { stores: { workspace } }) => ({
    publications: listPublications(workspace, input?.siteUid ?? null, input?.includeUnpublished ?? false),
  }),
  'reports.unpublish': ({ reportId }, service) => unpublishReport(service, reportId),
} satisfies Partial<Handlers>;
