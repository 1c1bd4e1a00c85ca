import { getSite, listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type {
  SnapshotJobResult,
  SnapshotSiteOutcome,
} from '#shared/daemon-registry/outputs/collection-runs.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { requireToday } from '../sure-clock.ts';
import { eachSite } from './each-site.ts';
import { snapshotSite } from './snapshot-site.ts';

/** The sites to take: one, a group, or all when neither is named. */
export interface SnapshotScope {
  siteUid?: string | undefined;
  clientGroup?: string | undefined;
}

export function sitesIn(workspace: WorkspaceStore, { siteUid, clientGroup }: SnapshotScope): SiteRow[] {
  if (siteUid === undefined) return listSites(workspace, { clientGroup });
  const site = getSite(workspace, siteUid);
  return site ? [site] : [];
}

/** The job that reads everything about some sites that costs nothing. */
export async function takeSnapshots(scope: SnapshotScope, helpers: JobHelpers): Promise<SnapshotJobResult> {
  const asked = sitesIn(helpers.service.stores.workspace, scope);
  const sites = await snapshotSites(asked, helpers);
  const all = (outcome: SnapshotSiteOutcome['status']) => sites.every(({ status }) => status === outcome);
  return { siteCount: sites.length, outcome: all('ok') ? 'ok' : all('failed') ? 'failed' : 'partial', sites };
}

/** Takes the snapshots of several sites. Those that are no longer due by their turn are left out. */
export async function snapshotSites(
  sites: SiteRow[],
  helpers: JobHelpers,
  isDue?: (site: SiteRow) => boolean,
): Promise<SnapshotSiteOutcome[]> {
  const { service, progress } = helpers;
  let done = 0;
  progress({ done, total: sites.length, label: 'Collecting data' });
  const taken = await eachSite(
    sites.map(({ site_uid }) => site_uid),
    isDue ? 'left_out' : 'last',
    helpers,
    async (siteUid) => {
      await requireToday(service);
      // It may have been changed or removed while it waited.
      const site = getSite(service.stores.workspace, siteUid);
      const outcome = site && (!isDue || isDue(site)) ? await snapshotSite(site, helpers) : null;
      done += 1;
      progress({ done });
      return outcome;
    },
  );
  return taken.filter((outcome) => outcome !== null);
}
