import { reportBranding, saveReportBranding } from '../reports/report-branding.ts';
import { setWeeklyDigest, weeklyDigest } from '../reports/weekly-digest/weekly-digest.ts';
import type { Handlers } from '../server/handler.ts';

export const reportHandlers = {
  'reports.getBranding': (input, { stores: { workspace } }) =>
    reportBranding(workspace, input?.siteUid ?? null, input?.preview),
  'reports.saveBranding': ({ siteUid = null, branding, expectedRevision }, { stores: { workspace } }) =>
    saveReportBranding(workspace, siteUid, branding, expectedRevision),
  'site.weeklyDigest': ({ siteUid }, { stores }) => weeklyDigest(stores, siteUid),
  'site.setWeeklyDigest': ({ siteUid, enabled }, { stores }) => setWeeklyDigest(stores, siteUid, enabled),
} satisfies Partial<Handlers>;
