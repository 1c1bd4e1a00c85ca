import type { Handlers } from '../server/handler.ts';
import { activityHandlers } from './activity.ts';
import { alertHandlers } from './alerts.ts';
import { annotationHandlers } from './annotations.ts';
import { appStoreHandlers } from './app-store.ts';
import { auHandlers } from './au.ts';
import { authHandlers } from './auth.ts';
import { backupHandlers } from './backup.ts';
import { bingHandlers } from './bing.ts';
import { briefingHandlers } from './briefing.ts';
import { canaryHandlers } from './canary.ts';
import { crawlHandlers } from './crawl.ts';
import { daemonHandlers } from './daemon.ts';
import { directoryHandlers } from './directories.ts';
import { enquiryHandlers } from './enquiries.ts';
import { evidenceHandlers } from './evidence.ts';
import { factHandlers } from './facts.ts';
import { gbpHandlers } from './gbp.ts';
import { geoGridHandlers } from './geo-grid.ts';
import { holidayHandlers } from './holidays.ts';
import { importHandlers } from './import.ts';
import { inboxHandlers } from './inbox.ts';
import { jobHandlers } from './jobs.ts';
import { leadHandlers } from './leads.ts';
import { locationHandlers } from './locations.ts';
import { maintenanceHandlers } from './maintenance.ts';
import { mcpHandlers } from './mcp.ts';
import { pagespeedHandlers } from './pagespeed.ts';
import { paidHandlers } from './paid.ts';
import { playbookHandlers } from './playbooks.ts';
import { portfolioHandlers } from './portfolio.ts';
import { proofHandlers } from './proof.ts';
import { prospectHandlers } from './prospects.ts';
import { provenanceHandlers } from './provenance.ts';
import { publishTargetHandlers } from './publish-targets.ts';
import { queryHandlers } from './query.ts';
import { releaseHandlers } from './releases.ts';
import { reportHandlers } from './reports.ts';
import { runHandlers } from './runs.ts';
import { settingsHandlers } from './settings.ts';
import { siteReportHandlers } from './site.ts';
import { siteHandlers } from './sites.ts';
import { spendHandlers } from './spend.ts';
import { trackedQueryHandlers } from './tracked-queries.ts';
import { triageHandlers } from './triage.ts';
import { urlInspectionHandlers } from './url-inspection.ts';
import { verificationHandlers } from './verification.ts';
import { visibilityHandlers } from './visibility.ts';
import { workOrderHandlers } from './work-orders.ts';

/** The one table from a method's name to what answers it. Each file holds the methods whose names begin with the same word. */
export const handlers: Handlers = {
  ...activityHandlers,
  ...alertHandlers,
  ...annotationHandlers,
  ...appStoreHandlers,
  ...auHandlers,
  ...authHandlers,
  ...backupHandlers,
  ...bingHandlers,
  ...briefingHandlers,
  ...canaryHandlers,
  ...crawlHandlers,
  ...daemonHandlers,
  ...directoryHandlers,
  ...enquiryHandlers,
  ...evidenceHandlers,
  ...factHandlers,
  ...gbpHandlers,
  ...geoGridHandlers,
  ...holidayHandlers,
  ...importHandlers,
  ...inboxHandlers,
  ...jobHandlers,
  ...leadHandlers,
  ...locationHandlers,
  ...maintenanceHandlers,
  ...mcpHandlers,
  ...pagespeedHandlers,
  ...paidHandlers,
  ...playbookHandlers,
  ...portfolioHandlers,
  ...proofHandlers,
  ...prospectHandlers,
  ...provenanceHandlers,
  ...publishTargetHandlers,
  ...queryHandlers,
  ...releaseHandlers,
  ...reportHandlers,
  ...runHandlers,
  ...settingsHandlers,
  ...siteReportHandlers,
  ...siteHandlers,
  ...spendHandlers,
  ...trackedQueryHandlers,
  ...triageHandlers,
  ...urlInspectionHandlers,
  ...verificationHandlers,
  ...visibilityHandlers,
  ...workOrderHandlers,
};
