import { listReleases } from '#engine/storage/workspace/releases.ts';
import type { SiteReleases } from '#shared/daemon-registry/outputs/releases.ts';
import { activeFreeze } from '#shared/releases/active-freeze.ts';
import { roomInAnswer } from '../server/record-size.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { requireSite } from '../sites/require-site.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { judgedSite } from './judged-site.ts';
import { verdictCard } from './verdict-card.ts';

/**
 * A site's releases, newest first, each with its read-back unless nobody knows yet when it went live. The oldest are
 * left out when there are more than fit into one answer.
 */
export function siteReleases({ gsc, workspace }: TaskStores, siteUid: string): SiteReleases {
  const site = requireSite(workspace, { siteUid });
  const releases = listReleases(workspace, siteUid);
  const judged = judgedSite({ gsc, workspace }, site);
  const live = new Set(judged.releases.map(({ id }) => id));
  const told = releases
    .map((release) => ({ release, card: live.has(release.id) ? verdictCard(judged, release) : null }))
    .filter(roomInAnswer());
  return {
    releases: told.map(({ release }) => release),
    ...(told.length < releases.length && { total: releases.length }),
    verdictCards: told.flatMap(({ card }) => card ?? []),
    activeFreeze: activeFreeze(releases, dayOfSite(site, new Date())),
  };
}
