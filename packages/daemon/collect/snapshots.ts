import { getSite, listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type {
  SnapshotJobResult,
  SnapshotSiteOutcome,
} from '#shared/daemon-registry/outputs/collection-runs.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { Slots } from '../jobs/slots.ts';
import { snapshotSite } from './snapshot-site.ts';

/** Of which sites: of one, of a group, or of all when neither is named. */
export interface SnapshotScope {
  siteUid?: string | undefined;
  clientGroup?: string | undefined;
}

const SITES_AT_ONCE = 4;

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

/** Takes the snapshots of several sites, some at a time. A site that is no longer `wanted` by its turn is left out. */
export async function snapshotSites(
  sites: SiteRow[],
  helpers: JobHelpers,
  isWanted: (site: SiteRow) => boolean = () => true,
): Promise<SnapshotSiteOutcome[]> {
  const { service, progress, safePoint, onSite } = helpers;
  const slots = new Slots(SITES_AT_ONCE);
  let done = 0;
  progress({ done, total: sites.length, label: 'Collecting data' });
  const taken = await Promise.allSettled(
    sites.map(({ site_uid }) =>
      slots.take(async () => {
        safePoint();
        const outcome = await onSite(site_uid, async () => {
          // It may have been changed or removed while it waited.
          const site = getSite(service.stores.workspace, site_uid);
          return site && isWanted(site) ? snapshotSite(site, helpers) : null;
        });
        done += 1;
        progress({ done });
        return outcome;
      }),
    ),
  );
  // Only now, when none is still writing.
  const failed = taken.find((result) => result.status === 'rejected');
  if (failed) throw failed.reason;
  return taken.flatMap((result) => (result.status === 'fulfilled' ? (result.value ?? []) : []));
}
