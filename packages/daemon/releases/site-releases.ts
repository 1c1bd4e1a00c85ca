import { listReleases } from '#engine/storage/workspace/releases.ts';
import type { SiteReleases } from '#shared/daemon-registry/outputs/releases.ts';
import { activeFreeze } from '#shared/releases/active-freeze.ts';
import { roomInAnswer } from '../server/record-size.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { requireSite } from '../sites/require-site.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { liveReleases } from './live-releases.ts';
import { verdictCard } from './verdict-card.ts';

/**
 * A site's releases, newest first, each with its read-back unless nobody knows yet when it went live. The oldest are
 * left out when there are more than fit into one answer.
 */
export function siteReleases({ gsc, workspace }: TaskStores, siteUid: string): SiteReleases {
  const site = requireSite(workspace, { siteUid });
  const releases = listReleases(workspace, siteUid);
  const isLive = liveReleases(workspace);
  const told = releases
    .map((release) => ({ release, card: isLive(release) ? verdictCard(gsc, site, release) : null }))
    .filter(roomInAnswer());
  return {
    releases: told.map(({ release }) => release),
    verdictCards: told.flatMap(({ card }) => card ?? []),
    activeFreeze: activeFreeze(releases, dayOfSite(site, new Date())),
  };
}
