import { z } from 'zod';
import { reportSaveNoteInputSchema } from './client-report.ts';
import { enquirySummaryInputSchema } from './enquiry-summary.ts';
import { activityListInputSchema } from './inputs/activity.ts';
import { alertsInputSchemas } from './inputs/alerts.ts';
import { backupsInputSchemas } from './inputs/backups.ts';
import { brandingInputSchemas } from './inputs/branding.ts';
import { noInput } from './inputs/building-blocks.ts';
import { businessNumbersInputSchemas } from './inputs/business-numbers.ts';
import { factFilesAndDecisionsInputSchemas, factsInputSchemas } from './inputs/facts.ts';
import { inboxInputSchemas } from './inputs/inbox.ts';
import { leadsInputSchemas } from './inputs/leads.ts';
import { legacyImportInputSchema } from './inputs/legacy-import.ts';
import { liveChecksInputSchemas } from './inputs/live-checks.ts';
import { localSourcesInputSchemas } from './inputs/local-sources.ts';
import { placesInputSchemas } from './inputs/places.ts';
import { playbooksInputSchemas } from './inputs/playbooks.ts';
import { prospectsInputSchemas } from './inputs/prospects.ts';
import { publishingInputSchemas } from './inputs/publishing.ts';
import { queryExecuteInputSchema } from './inputs/query-execute.ts';
import { releasesInputSchemas } from './inputs/releases.ts';
import { reportsInputSchemas } from './inputs/reports.ts';
import { runsInputSchemas } from './inputs/runs.ts';
import { settingsInputSchemas } from './inputs/settings.ts';
import { siteReportsInputSchemas } from './inputs/site-reports.ts';
import { sitesInputSchemas } from './inputs/sites.ts';
import { visibilityInputSchemas } from './inputs/visibility.ts';
import { workOrderScopeSchema, workOrdersInputSchemas } from './inputs/work-orders.ts';
import { monthlyReportExportInputSchema } from './monthly-report-export.ts';
import { ownerDeletesInputSchemas } from './owner-deletes.ts';
import { pagespeedKeyInputSchemas } from './pagespeed-key.ts';
import { themeModeSchema } from './primitives.ts';
import { releasesTimelineInputSchemas } from './releases-timeline.ts';
import { reportPublicationsInputSchema, reportUnpublishInputSchema } from './report-publication.ts';
import { spendEstimatesInputSchemas } from './spend-estimates.ts';
import { workOrderAgentInputSchemas } from './work-order-agent.ts';

/** What every method takes. This table decides which methods there are, and their order. */
export const daemonInputSchemas = Object.freeze({
  'daemon.ping': noInput,
  'daemon.status': noInput,
  'daemon.shutdown': noInput,
  ...inboxInputSchemas,
  ...sitesInputSchemas,
  ...siteReportsInputSchemas,
  ...releasesInputSchemas,
  ...factsInputSchemas,
  ...runsInputSchemas,
  ...reportsInputSchemas,
  'import.legacy': legacyImportInputSchema,
  ...settingsInputSchemas,
  ...playbooksInputSchemas,
  'query.execute': queryExecuteInputSchema,
  ...prospectsInputSchemas,
  ...placesInputSchemas,
  ...workOrdersInputSchemas,
  ...liveChecksInputSchemas,
  ...localSourcesInputSchemas,
  ...businessNumbersInputSchemas,
  ...factFilesAndDecisionsInputSchemas,
  ...leadsInputSchemas,
  ...publishingInputSchemas,
  ...visibilityInputSchemas,
  ...backupsInputSchemas,
  ...brandingInputSchemas,
  'activity.list': activityListInputSchema.optional(),
  'settings.setTheme': z.strictObject({ theme: themeModeSchema }),
  'enquiries.summary': enquirySummaryInputSchema,
  'reports.exportMonth': monthlyReportExportInputSchema,
  'reports.saveNote': reportSaveNoteInputSchema,
  'reports.publications': reportPublicationsInputSchema,
  'reports.unpublish': reportUnpublishInputSchema,
  ...workOrderAgentInputSchemas,
  ...alertsInputSchemas,
  ...releasesTimelineInputSchemas,
  'workOrders.setScope': z.strictObject({ id: z.string(), scope: workOrderScopeSchema.nullable() }),
  'reports.recordPdf': z.strictObject({
    siteUid: z.string(),
    exportId: z.string(),
    pdfPath: z.string().min(1).max(4_096),
  }),
  ...ownerDeletesInputSchemas,
  ...pagespeedKeyInputSchemas,
  ...spendEstimatesInputSchemas,
});
