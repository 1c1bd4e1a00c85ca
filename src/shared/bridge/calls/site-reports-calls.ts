import { z } from 'zod';
import { dailyBriefingSchema } from '#shared/briefing/daily-briefing.ts';
import { organicTrafficSchema } from '#shared/briefing/organic-traffic.ts';
import { weeklyIntelligenceSchema } from '#shared/briefing/weekly-intelligence.ts';
import { competitorHistorySchema } from '#shared/competitors/competitor-history.ts';
import { rivalMonitorSchema } from '#shared/competitors/rival-monitor.ts';
import { siteReportsInputSchemas as inputs } from '#shared/daemon-registry/inputs/site-reports.ts';
import { pageChangesSchema } from '#shared/history/page-changes.ts';
import { siteExperimentsSchema } from '#shared/history/site-experiments.ts';
import { siteHistorySchema } from '#shared/history/site-history.ts';
import { siteWatchesSchema } from '#shared/history/site-watches.ts';
import { opportunityReviewSchema } from '#shared/inbox/opportunity-review.ts';
import { investigationPageSchema, investigationSchema } from '#shared/search/investigation.ts';
import { oneSite } from '../building-blocks.ts';
import { call } from '../define.ts';

/** The service's comparison, with or without what lies behind a decline. */
export const investigationDtoSchema = investigationSchema.extend({
  autopsy: investigationSchema.shape.autopsy.exactOptional(),
  pages: z.array(
    investigationPageSchema.extend({ autopsy: investigationPageSchema.shape.autopsy.exactOptional() }),
  ),
});
export type InvestigationDto = z.infer<typeof investigationDtoSchema>;

/** The service's reports, asked for and answered in its own words. */
export const siteReportsCalls = {
  'briefing.weekly': call(
    'Sets the last full week of up to five sites beside the week before.',
    inputs['briefing.weekly'],
    weeklyIntelligenceSchema,
  ),
  'briefing.daily': call(
    'Tells what changed in the search and organic visits of up to twelve sites.',
    inputs['briefing.daily'],
    dailyBriefingSchema,
  ),
  'site.rivalMonitor': call(
    "Tells what changed in the rivals' pages, rankings and AI answers.",
    inputs['site.rivalMonitor'],
    rivalMonitorSchema,
  ),
  'site.history': call(
    "Reads a site's figures day by day, beside those of an earlier period.",
    inputs['site.history'],
    siteHistorySchema,
  ),
  'site.watches': call(
    'Reads the watched pages and searches of a site.',
    inputs['site.watches'],
    siteWatchesSchema,
  ),
  'site.watchSave': call('Watches a page or search.', inputs['site.watchSave'], siteWatchesSchema),
  'site.watchRemove': call('Watches it no longer.', inputs['site.watchRemove'], siteWatchesSchema),
  'site.experiments': call(
    "Reads a site's releases, and for one of them what was expected and what came of it.",
    inputs['site.experiments'],
    siteExperimentsSchema,
  ),
  'site.experimentSave': call(
    'Saves what is expected of a release.',
    inputs['site.experimentSave'],
    siteExperimentsSchema,
  ),
  'site.opportunityReview': call(
    "Tells where a site's best chance in search lies, or how one page stands.",
    inputs['site.opportunityReview'],
    opportunityReviewSchema,
  ),
  'site.investigation': call(
    'Compares two periods of search: what gained or lost, and what lies behind a decline.',
    inputs['site.investigation'],
    investigationDtoSchema,
  ),
  'site.pageChanges': call(
    "Lists what the crawl saw change on a site's pages.",
    inputs['site.pageChanges'],
    pageChangesSchema,
  ),
  'site.competitorHistory': call(
    "Lists what changed on competitors' pages, and where those ranked.",
    oneSite,
    competitorHistorySchema,
  ),
  'site.organicTraffic': call(
    "Ranks a site's organic visits by source and by landing page.",
    inputs['site.organicTraffic'],
    organicTrafficSchema,
  ),
};
