import { z } from 'zod';
import { dailyBriefingSchema } from '../briefing/daily-briefing.ts';
import { organicTrafficSchema } from '../briefing/organic-traffic.ts';
import { weeklyDigestSchema } from '../briefing/weekly-digest.ts';
import { weeklyIntelligenceSchema } from '../briefing/weekly-intelligence.ts';
import { competitorHistorySchema } from '../competitors/competitor-history.ts';
import { rivalMonitorSchema } from '../competitors/rival-monitor.ts';
import { pageChangesSchema } from '../history/page-changes.ts';
import { siteExperimentsSchema } from '../history/site-experiments.ts';
import { siteHistorySchema } from '../history/site-history.ts';
import { siteLearningSchema } from '../history/site-learning.ts';
import { siteWatchesSchema } from '../history/site-watches.ts';
import { INBOX_VIEWS } from '../inbox/inbox-vocabulary.ts';
import { opportunityReviewSchema } from '../inbox/opportunity-review.ts';
import { releaseVerdictCardSchema } from '../releases/release-verdict-card.ts';
import { confirmDeploymentResult, verificationTrailSchema } from '../releases/verification-trail.ts';
import { investigationSchema } from '../search/investigation.ts';
import { siteSearchChangesSchema } from '../search/search-changes.ts';
import { reportPreviewResultSchema, reportSaveNoteResultSchema } from './client-report.ts';
import type { DaemonMethod } from './daemon-method.ts';
import { enquirySummaryResultSchema } from './enquiry-summary.ts';
import { monthlyReportExportResultSchema } from './monthly-report-export.ts';
import { agentProfileSummarySchema, mcpSnippetSchema } from './outputs/agent-tokens.ts';
import { alertSettingsResultSchema, desktopTestSchema, webhookTestSchema } from './outputs/alert-delivery.ts';
import { alertListSchema, digestSummarySchema } from './outputs/alerts.ts';
import { nullableString, okTrue } from './outputs/building-blocks.ts';
import {
  collectionRunSummarySchema,
  gscBackfillResultSchema,
  snapshotStartSchema,
} from './outputs/collection-runs.ts';
import { appSettingsSchema, daemonPingSchema, daemonStatusSchema } from './outputs/daemon-status.ts';
import { dfsRunResultSchema, paidConfirmResultSchema } from './outputs/dfs-runs.ts';
import { listedProofSchema, verifiedFactRowSchema } from './outputs/facts.ts';
import { factsLeadsOutputSchemas } from './outputs/facts-leads-outputs.ts';
import {
  inboxCountsSchema,
  inboxEntrySchema,
  triageCountsSchema,
  triageItemSchema,
} from './outputs/inbox.ts';
import { jobStartSchema, jobViewSchema, maybeJobSchema } from './outputs/jobs.ts';
import { localOutputSchemas } from './outputs/local-outputs.ts';
import { operationsOutputSchemas } from './outputs/operations-outputs.ts';
import { portfolioRowSchema } from './outputs/portfolio.ts';
import { siteReleaseRecordSchema, siteReleasesSchema } from './outputs/releases.ts';
import { reportExportResultSchema, reportExportSummarySchema } from './outputs/report-exports.ts';
import {
  authStatusSchema,
  googleCheckResultSchema,
  googlePropertyListSchema,
  googleSignInStatusSchema,
} from './outputs/sign-ins.ts';
import { siteExportResultSchema } from './outputs/site-export.ts';
import { siteHealthSchema } from './outputs/site-health.ts';
import {
  siteAiVisibilitySchema,
  siteLocalMapsSchema,
  siteOpportunitiesSchema,
  siteTimelineSchema,
} from './outputs/site-lenses.ts';
import { sitePurgePlanSchema, sitePurgeResultSchema } from './outputs/site-removal.ts';
import { siteRecordSchema, siteSegmentationSettingsSchema } from './outputs/sites.ts';
import { trackedQuerySchema } from './outputs/tracked-queries.ts';
import { workOrderOutputSchemas } from './outputs/work-order-outputs.ts';
import { ownerDeletesOutputSchemas } from './owner-deletes.ts';
import { pagespeedKeyOutputSchemas } from './pagespeed-key.ts';
import { intSchema, themeModeSchema } from './primitives.ts';
import { releasesTimelineOutputSchemas } from './releases-timeline.ts';
import {
  reportPublicationSchema,
  reportPublishResultSchema,
  reportUnpublishResultSchema,
} from './report-publication.ts';
import { spendEstimatesOutputSchemas } from './spend-estimates.ts';
import { workOrderAgentOutputSchemas } from './work-order-agent.ts';

const oneSite = z.object({ site: siteRecordSchema });
const oneEntry = z.object({ entry: inboxEntrySchema });

/**
 * What every method answers. Answers can be large, so only tests and development check them: import this table for
 * its types alone wherever the product runs.
 */
export const daemonOutputSchemas = Object.freeze({
  'daemon.ping': daemonPingSchema,
  'daemon.status': daemonStatusSchema,

  'triage.list': z.object({ items: z.array(triageItemSchema), counts: triageCountsSchema }),
  'inbox.list': z.object({
    view: z.enum(INBOX_VIEWS),
    items: z.array(inboxEntrySchema),
    counts: inboxCountsSchema,
  }),
  'inbox.dismiss': oneEntry,
  'inbox.snooze': oneEntry,
  'inbox.restore': z.object({ restored: z.boolean(), key: z.string() }),

  'sites.health': z.object({ sites: z.array(siteHealthSchema), checkedAt: z.string() }),
  'portfolio.list': z.object({
    rows: z.array(portfolioRowSchema),
    total: z.number(),
    totalMtdSpendMicros: z.number(),
  }),
  'sites.list': z.object({ sites: z.array(siteRecordSchema) }),
  'sites.get': z.object({ site: siteRecordSchema, segmentation: siteSegmentationSettingsSchema }),
  'sites.create': oneSite,
  'sites.update': oneSite,
  'sites.delete': jobStartSchema(sitePurgeResultSchema),
  'sites.purgePlan': sitePurgePlanSchema,
  'sites.export': jobStartSchema(siteExportResultSchema),

  'site.timeline': siteTimelineSchema,
  'site.organicTraffic': organicTrafficSchema,
  'site.weeklyDigest': weeklyDigestSchema,
  'site.setWeeklyDigest': weeklyDigestSchema,
  'briefing.daily': dailyBriefingSchema,
  'briefing.weekly': weeklyIntelligenceSchema,
  'site.rivalMonitor': rivalMonitorSchema,
  'site.learning': siteLearningSchema,
  'site.history': siteHistorySchema,
  'site.watches': siteWatchesSchema,
  'site.watchSave': siteWatchesSchema,
  'site.watchRemove': siteWatchesSchema,
  'site.experiments': siteExperimentsSchema,
  'site.experimentSave': siteExperimentsSchema,
  'site.opportunityReview': opportunityReviewSchema,
  'site.investigation': investigationSchema,
  'site.verificationTrail': verificationTrailSchema,
  'site.pageChanges': pageChangesSchema,
  'site.competitorHistory': competitorHistorySchema,
  'site.searchChanges': siteSearchChangesSchema,
  'site.opportunities': siteOpportunitiesSchema,
  'site.aiVisibility': siteAiVisibilitySchema,
  'site.localMaps': siteLocalMapsSchema,

  'releases.list': siteReleasesSchema,
  'releases.manage': z.object({
    release: siteReleaseRecordSchema,
    verdictCard: releaseVerdictCardSchema.exactOptional(),
  }),
  'releases.acceptProposal': z.object({ release: siteReleaseRecordSchema }),
  'facts.list': z.object({
    facts: z.array(verifiedFactRowSchema),
    localProof: z.array(listedProofSchema),
  }),

  'runs.snapshot': snapshotStartSchema,
  'runs.gscBackfill': jobStartSchema(gscBackfillResultSchema),
  'runs.dfs': maybeJobSchema(dfsRunResultSchema),
  'runs.list': z.object({ runs: z.array(collectionRunSummarySchema), active: z.array(jobViewSchema) }),
  'jobs.list': z.object({ jobs: z.array(jobViewSchema), nextCursor: nullableString }),
  'jobs.get': z.object({ job: jobViewSchema }),
  'jobs.wait': z.object({ job: jobViewSchema, timedOut: z.boolean() }),
  'jobs.cancel': z.object({ job: jobViewSchema, cancelled: z.boolean(), message: z.string() }),
  'paid.confirm': paidConfirmResultSchema,

  'reports.export': jobStartSchema(reportExportResultSchema),
  'reports.list': z.object({ exports: z.array(reportExportSummarySchema) }),
  'reports.preview': reportPreviewResultSchema,
  'reports.publish': reportPublishResultSchema,
  'reports.exportMonth': jobStartSchema(monthlyReportExportResultSchema),
  'reports.saveNote': reportSaveNoteResultSchema,
  'reports.publications': z.object({ publications: z.array(reportPublicationSchema) }),
  'reports.unpublish': reportUnpublishResultSchema,
  'reports.recordPdf': z.strictObject({
    exportId: z.string(),
    pdfPath: z.string(),
    pdfSavedAt: z.string(),
  }),
  'enquiries.summary': enquirySummaryResultSchema,

  'settings.get': appSettingsSchema,
  'settings.updateSpendCaps': appSettingsSchema,
  'settings.setTheme': z.object({ theme: themeModeSchema, settings: appSettingsSchema }),
  'auth.status': authStatusSchema,
  'auth.saveGoogleOAuthClient': z.object({
    ok: z.literal(true),
    clientId: z.string(),
    clientSecret: z.enum(['set', 'not_set']),
  }),
  'auth.googleSignIn.begin': googleSignInStatusSchema,
  'auth.googleSignIn.status': googleSignInStatusSchema,
  'auth.googleSignIn.cancel': googleSignInStatusSchema,
  'auth.googleProperties': googlePropertyListSchema,
  'auth.googleCheck': googleCheckResultSchema,
  /** Whether DataForSEO was there to say that it accepts the login. */
  'auth.saveDfsCredentials': okTrue.extend({ checked: z.boolean() }),
  /** Whether Google confirmed that the sign-in is over; null when nobody was signed in. */
  'auth.clearCredentials': z.object({ ok: z.literal(true), revoked: z.boolean().nullable() }),
  'mcp.tokens.list': z.object({
    profiles: z.array(agentProfileSummarySchema),
    mcpAddress: nullableString,
    mcpPort: z.number(),
  }),
  /** The only answer that ever holds a token. */
  'mcp.tokens.create': z.object({ profile: agentProfileSummarySchema, token: z.string() }),
  'mcp.tokens.revoke': z.object({ revoked: z.literal(true) }),
  'mcp.printConfig': z.object({ snippets: z.array(mcpSnippetSchema) }),

  'trackedQueries.list': z.object({
    queries: z.array(trackedQuerySchema),
    defaultLocationCode: intSchema,
    languageCode: z.string(),
  }),
  'trackedQueries.add': z.object({
    added: z.array(trackedQuerySchema),
    existing: z.array(trackedQuerySchema),
  }),
  'trackedQueries.update': z.object({ query: trackedQuerySchema }),
  'trackedQueries.delete': z.object({ deleted: z.boolean() }),

  'alerts.list': alertListSchema,
  'alerts.settings': alertSettingsResultSchema,
  'alerts.saveSettings': alertSettingsResultSchema,
  'alerts.testWebhook': webhookTestSchema,
  'alerts.testDesktop': desktopTestSchema,
  'alerts.digest': digestSummarySchema,

  'workOrders.confirmDeployment': confirmDeploymentResult,

  ...workOrderAgentOutputSchemas,
  ...operationsOutputSchemas,
  ...localOutputSchemas,
  ...workOrderOutputSchemas,
  ...factsLeadsOutputSchemas,
  ...releasesTimelineOutputSchemas,
  ...ownerDeletesOutputSchemas,
  ...pagespeedKeyOutputSchemas,
  ...spendEstimatesOutputSchemas,
}) satisfies Record<DaemonMethod, z.ZodType>;
