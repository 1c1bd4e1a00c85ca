/*
 * Gathers the input schemas of the site reports and briefings under their method names. Many are
 * imported from the modules of the features themselves, so a change there changes what the method
 * accepts. The few declared here cover simple reports that need a site and perhaps a range.
 */
import { z } from 'zod';
import { briefingInput } from '../../briefing/daily-briefing.ts';
import { organicTrafficInput } from '../../briefing/organic-traffic.ts';
import { weeklyDigestInput, weeklyDigestSettings } from '../../briefing/weekly-digest.ts';
import { weeklyIntelligenceInput } from '../../briefing/weekly-intelligence.ts';
import { rivalMonitorInput } from '../../competitors/rival-monitor.ts';
import { pageChangesInput } from '../../history/page-changes.ts';
import { siteExperimentSaveInput, siteExperimentsInput } from '../../history/site-experiments.ts';
import { siteHistoryInput } from '../../history/site-history.ts';
import { siteLearningInput } from '../../history/site-learning.ts';
import { siteWatchesInput, siteWatchInput } from '../../history/site-watches.ts';
import { verificationTrailInput } from '../../releases/verification-trail.ts';
import { investigationInput } from '../../search/investigation.ts';
import { intSchema, positiveIntSchema } from '../primitives.ts';
import { optionalBoolean, siteUidOnly } from './building-blocks.ts';

/**
 * Used by the timeline and the opportunities list. It accepts an empty siteUid, unlike the records
 * below that ask for at least one character.
 */
const siteAndRange = z.strictObject({ siteUid: z.string(), rangeDays: positiveIntSchema.exactOptional() });

/**
 * Saving and removing a watch use the same schema, so a field made required for one becomes
 * required for the other. site.searchChanges takes 7 to 90 days and a limit of at most 10: 6 days
 * or a limit of 11 is refused, not clamped. site.weeklyDigest and site.setWeeklyDigest have
 * separate schemas, one for the report and one for its settings.
 */
export const siteReportsInputSchemas = {
  'site.timeline': siteAndRange,
  'site.organicTraffic': organicTrafficInput,
  'site.weeklyDigest': weeklyDigestInput,
  'site.setWeeklyDigest': weeklyDigestSettings,
  'briefing.daily': briefingInput,
  'briefing.weekly': weeklyIntelligenceInput,
  'site.rivalMonitor': rivalMonitorInput,
  'site.learning': siteLearningInput,
  'site.history': siteHistoryInput,
  'site.watches': siteWatchesInput,
  'site.watchSave': siteWatchInput,
  'site.watchRemove': siteWatchInput,
  'site.experiments': siteExperimentsInput,
  'site.experimentSave': siteExperimentSaveInput,
  'site.opportunityReview': z.strictObject({
    siteUid: z.string().min(1),
    path: z.string().min(1).max(2_048).exactOptional(),
  }),
  'site.investigation': investigationInput,
  'site.verificationTrail': verificationTrailInput,
  'site.pageChanges': pageChangesInput,
  'site.competitorHistory': siteUidOnly,
  'site.searchChanges': z.strictObject({
    siteUid: z.string().min(1),
    days: intSchema.min(7).max(90).exactOptional(),
    totalsOnly: optionalBoolean,
    limit: positiveIntSchema.max(10).exactOptional(),
  }),
  'site.opportunities': siteAndRange,
  'site.aiVisibility': siteUidOnly,
  'site.localMaps': siteUidOnly,
};
