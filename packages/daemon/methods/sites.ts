import { listSites } from '#engine/storage/workspace/sites.ts';
import { siteHealth } from '../health/site-health.ts';
import { matchRepositories } from '../repositories/match-repositories.ts';
import type { Handlers } from '../server/handler.ts';
import { storedSiteIcon } from '../site-checks/site-icon.ts';
import { exportPath } from '../site-export/export-path.ts';
import { removalPlan } from '../site-removal/removal-plan.ts';
import { startRemoval } from '../site-removal/start-removal.ts';
import { requireIdentity } from '../sites/require-identity.ts';
import { requireSite } from '../sites/require-site.ts';
import { createSite, updateSite } from '../sites/save-site.ts';
import { segmentationOf } from '../sites/segmentation.ts';

export const siteHandlers = {
  'sites.list': (filter, { stores }) => ({ sites: listSites(stores.workspace, filter) }),
  'sites.get': (selector, { stores: { workspace } }) => {
    const site = requireSite(workspace, selector);
    return { site, segmentation: segmentationOf(workspace, site) };
  },
  'sites.health': (input, service) => siteHealth(service, input?.siteUid),
  'sites.favicon': ({ siteUid }, service) =>
    storedSiteIcon(service, requireSite(service.stores.workspace, { siteUid }).site_uid),
  'sites.matchRepos': ({ searchDirs, apply = false }, { stores }) =>
    matchRepositories(stores, searchDirs, apply),
  'sites.export': async ({ siteUid, outputPath, async: isAsync = false }, service) => {
    // Also of a site whose removal has begun: what is left of it can still be saved.
    requireIdentity(service.stores.workspace, siteUid);
    const payload = { siteUid, outputPath: exportPath(outputPath, service.stores.layout.root) };
    const started = service.jobs.start('site_export', { payload, siteUid, actor: 'owner' });
    return isAsync ? started : service.jobs.finished(started);
  },
  'sites.purgePlan': ({ siteUid }, service) => removalPlan(service, siteUid),
  'sites.delete': async ({ async: isAsync = false, ...input }, service) => {
    const started = startRemoval(service, input);
    return isAsync ? started : service.jobs.finished(started);
  },
  'sites.create': async (input, service) => ({ site: await createSite(service, input) }),
  'sites.update': async (input, service) => ({ site: await updateSite(service, input) }),
} satisfies Partial<Handlers>;
