import { reportBranding, saveReportBranding } from '../reports/report-branding.ts';
import type { Handlers } from '../server/handler.ts';

export const reportHandlers = {
  'reports.getBranding': (input, { stores: { workspace } }) =>
    reportBranding(workspace, input?.siteUid ?? null, input?.preview),
  'reports.saveBranding': ({ siteUid = null, branding, expectedRevision }, { stores: { workspace } }) =>
    saveReportBranding(workspace, siteUid, branding, expectedRevision),
} satisfies Partial<Handlers>;
