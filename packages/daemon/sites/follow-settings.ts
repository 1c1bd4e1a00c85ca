import { getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import { listSites, type SiteRow, saveRulesetInForce } from '#engine/storage/workspace/sites.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import type { DueTask } from '../jobs/due-task.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { segmentationOf } from './segmentation.ts';

/**
 * Sorts the stored queries of a site that its present rules haven't sorted yet. To be done after its settings
 * changed and after queries were collected.
 */
export async function sortQueries({ stores, storeWork }: ServiceContext, siteUid: string): Promise<void> {
  const rulesetHash = await storeWork.write('classifyQueries', siteUid);
  if (rulesetHash !== null) saveRulesetInForce(stores.workspace, siteUid, rulesetHash);
}

/** Does what a change of a site's settings asks for. What takes long is started, and not waited for. */
export function followSettings(service: ServiceContext, site: SiteRow): void {
  if (!isBehind(service, site)) return;
  sortQueries(service, site.site_uid).catch((error) => {
    service.log.warn(`The queries of ${site.domain} will be sorted later. ${plainErrorMessage(error)}`);
  });
}

/** Does what a stop or a failure left undone, and what a new version of the rules asks for. */
export const catchUpWithSettings: DueTask = {
  name: 'sort_queries',
  goesOnInDoubt: true,
  isDue: (_lastDone, service) => listSites(service.stores.workspace).some((site) => isBehind(service, site)),
  async run({ service, safePoint }) {
    for (const site of listSites(service.stores.workspace)) {
      safePoint();
      if (isBehind(service, site)) await sortQueries(service, site.site_uid);
    }
    return {};
  },
};

function isBehind({ stores }: Stored, site: SiteRow): boolean {
  const { workspace, gsc } = stores;
  if (segmentationOf(workspace, site).rulesetHash !== site.gsc_ruleset_hash) return true;
  const property = site.gsc_property?.trim();
  return Boolean(property) && getCurrentSource(gsc, site.site_uid)?.property !== property;
}
