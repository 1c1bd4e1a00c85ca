import { searchActivity } from '../collect/search-activity.ts';
import { saveExperiment } from '../insight/experiments/save-experiment.ts';
import { withSearchVolumes } from '../insight/opportunities/search-volumes.ts';
import { withSignInFirst } from '../insight/review/with-sign-in-first.ts';
import { organicTraffic } from '../insight/timeline/organic-traffic.ts';
import { deleteWatch, saveWatch } from '../insight/watches/change-watches.ts';
import { savedSiteWatches } from '../insight/watches/saved-site-watches.ts';
import { siteLocalMaps } from '../local-maps/site-local-maps.ts';
import { digestSchedule, setDigestSchedule } from '../reports/weekly-digest/digest-schedule.ts';
import type { Handlers } from '../server/handler.ts';
import { requireSite } from '../sites/require-site.ts';
import { boughtBatches } from '../visibility/bought-batches.ts';
import { siteAiVisibility } from '../visibility/site-ai-visibility.ts';
import { verificationTrail } from '../work-orders/trail/verification-trail.ts';

export const siteReportHandlers = {
  'site.timeline': (input, service) => {
    const activity = searchActivity(service)(requireSite(service.stores.workspace, input));
    return service.storeWork.read('siteTimeline', { ...input, activity, now: new Date() });
  },
  'site.organicTraffic': ({ siteUid, ...period }, { stores: { workspace } }) =>
    organicTraffic(workspace, requireSite(workspace, { siteUid }), period),
  'site.pageChanges': (input, { storeWork }) => storeWork.read('pageChanges', { ...input, now: new Date() }),
  'site.competitorHistory': ({ siteUid }, { storeWork }) => storeWork.read('competitorHistory', siteUid),
  'site.rivalMonitor': ({ siteUid }, { stores, storeWork }) =>
    storeWork.read('rivalMonitor', {
      siteUid,
      batches: boughtBatches(stores.dfs, siteUid),
      now: new Date(),
    }),
  'site.aiVisibility': ({ siteUid }, { stores: { workspace } }) =>
    siteAiVisibility(workspace, requireSite(workspace, { siteUid })),
  'site.opportunities': async (input, { stores, storeWork }) => {
    const site = requireSite(stores.workspace, input);
    const found = await storeWork.read('siteOpportunities', { ...input, now: new Date() });
    return withSearchVolumes(stores.dfs, site, found);
  },
  'site.history': (input, { storeWork }) => storeWork.read('siteHistory', { ...input, now: new Date() }),
  'site.investigation': (input, { storeWork }) =>
    storeWork.read('investigation', { ...input, now: new Date() }),
  'site.searchChanges': (input, { storeWork }) =>
    storeWork.read('searchChanges', { ...input, now: new Date() }),
  'site.experiments': (input, { storeWork }) => storeWork.read('siteExperiments', input),
  'site.experimentSave': (input, service) => saveExperiment(service, input),
  'site.learning': (input, { storeWork }) => storeWork.read('siteLearning', { ...input, now: new Date() }),
  async 'site.opportunityReview'(input, service) {
    const review = await service.storeWork.read('opportunityReview', { ...input, now: new Date() });
    return withSignInFirst(service, review);
  },
  'site.watches': ({ siteUid, includeEvidence }, { stores, storeWork }) =>
    includeEvidence
      ? storeWork.read('siteWatches', { siteUid, now: new Date() })
      : savedSiteWatches(stores, requireSite(stores.workspace, { siteUid })),
  'site.watchSave': (input, service) => saveWatch(service, input),
  'site.watchRemove': (input, service) => deleteWatch(service, input),
  'site.verificationTrail': (orders, service) => verificationTrail(service, orders),
  'site.localMaps': ({ siteUid }, { stores }) => siteLocalMaps(stores.workspace, siteUid),
  'site.weeklyDigest': ({ siteUid }, { stores }) => digestSchedule(stores, siteUid),
  'site.setWeeklyDigest': ({ siteUid, enabled }, { stores }) => setDigestSchedule(stores, siteUid, enabled),
} satisfies Partial<Handlers>;
