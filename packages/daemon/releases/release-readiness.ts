import { getRelease, setReleaseReadiness } from '#engine/storage/workspace/releases.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { remembered } from '#shared/remembered.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { everyMinutes } from '../jobs/schedules.ts';
import type { ServiceContext } from '../service-context.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { judgedSite } from './judged-site.ts';
import { unjudgedReleases } from './live-releases.ts';
import { readBackNow } from './verdict-card.ts';

export interface Readiness {
  id: number;
  isFinal: boolean;
  readyDate: string | null;
}

/** How far the releases without a verdict are, of one site or of all. */
export function releaseReadiness(stores: TaskStores, siteUid: string | null): Readiness[] {
  const { workspace } = stores;
  const judged = remembered((uid: string) => {
    const site = getSite(workspace, uid);
    return site && judgedSite(stores, site);
  });
  return unjudgedReleases(workspace)
    .filter((release) => siteUid === null || release.site_uid === siteUid)
    .flatMap((release) => {
      const site = judged(release.site_uid);
      const now = site && readBackNow(site, release);
      return now ? { id: release.id, isFinal: now.isFinal, readyDate: now.readyDate } : [];
    });
}

/** Keeps when each release can be judged, which the Inbox goes by. To be done after search figures were collected. */
export async function saveReadiness(
  { stores: { workspace }, storeWork }: ServiceContext,
  siteUid: string | null = null,
): Promise<void> {
  for (const { id, ...readiness } of await storeWork.read('releaseReadiness', siteUid)) {
    // It may have been signed off in the meantime, with a readiness of its own.
    if (getRelease(workspace, id)?.verdict === null) setReleaseReadiness(workspace, id, readiness);
  }
}

/** A day may come without the figures that were expected on it. */
export const followReadiness: DueTask = {
  name: 'release_readiness',
  goesOnInDoubt: true,
  isDue: everyMinutes(6 * 60),
  async run({ service }) {
    await saveReadiness(service);
    return {};
  },
};
