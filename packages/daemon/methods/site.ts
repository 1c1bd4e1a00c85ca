import { removeWatch, saveWatch } from '../insight/watches/change-watches.ts';
import { savedSiteWatches } from '../insight/watches/saved-site-watches.ts';
import type { Handlers } from '../server/handler.ts';
import { requireSite } from '../sites/require-site.ts';

export const siteReportHandlers = {
  'site.history': (input, { storeWork, clock }) =>
    storeWork.read('siteHistory', { ...input, now: clock.now() }),
  'site.opportunityReview': (input, { storeWork, clock }) =>
    storeWork.read('opportunityReview', { ...input, now: clock.now() }),
  'site.watches': ({ siteUid, includeEvidence }, { stores, storeWork, clock }) =>
    includeEvidence
      ? storeWork.read('siteWatches', { siteUid, now: clock.now() })
      : savedSiteWatches(stores, requireSite(stores.workspace, { siteUid })),
  'site.watchSave': (input, service) => saveWatch(service, input),
  'site.watchRemove': (input, service) => removeWatch(service, input),
} satisfies Partial<Handlers>;
