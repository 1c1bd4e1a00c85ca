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
import { crawlHandlers } from './crawl.ts';
import { daemonHandlers } from './daemon.ts';
import { enquiryHandlers } from './enquiries.ts';
import { evidenceHandlers } from './evidence.ts';
import { factHandlers } from './facts.ts';
import { holidayHandlers } from './holidays.ts';
import { inboxHandlers } from './inbox.ts';
import { jobHandlers } from './jobs.ts';
import { leadHandlers } from './leads.ts';
import { liveCheckHandlers } from './live-checks.ts';
import { localMapsHandlers } from './local-maps.ts';
import { locationHandlers } from './locations.ts';
import { mcpHandlers } from './mcp.ts';
import { pagespeedHandlers } from './pagespeed.ts';
import { paidHandlers } from './paid.ts';
import { playbookHandlers } from './playbooks.ts';
import { portfolioHandlers } from './portfolio.ts';
import { proofHandlers } from './proof.ts';
import { prospectHandlers } from './prospects.ts';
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
import { verificationHandlers } from './verification.ts';
import { visibilityHandlers } from './visibility.ts';
import { workOrderHandlers } from './work-orders.ts';

/** The one table from a method's name to what answers it. */
export const handlers: Handlers = {
  ...alertHandlers,
  ...proofHandlers,
  ...queryHandlers,
  ...factHandlers,
  ...spendHandlers,
  ...enquiryHandlers,
  ...evidenceHandlers,
  ...leadHandlers,
  ...annotationHandlers,
  ...holidayHandlers,
  ...activityHandlers,
  ...jobHandlers,
  ...runHandlers,
  ...appStoreHandlers,
  ...auHandlers,
  ...authHandlers,
  ...backupHandlers,
  ...bingHandlers,
  ...crawlHandlers,
  ...daemonHandlers,
  ...localMapsHandlers,
  ...locationHandlers,
  ...mcpHandlers,
  ...pagespeedHandlers,
  ...paidHandlers,
  ...playbookHandlers,
  ...settingsHandlers,
  ...siteHandlers,
  ...siteReportHandlers,
  ...briefingHandlers,
  ...portfolioHandlers,
  ...prospectHandlers,
  ...trackedQueryHandlers,
  ...triageHandlers,
  ...inboxHandlers,
  ...workOrderHandlers,
  ...liveCheckHandlers,
  ...verificationHandlers,
  ...visibilityHandlers,
  ...releaseHandlers,
  ...reportHandlers,
  ...publishTargetHandlers,
};
