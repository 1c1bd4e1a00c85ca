import { listReleases, type ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { SiteReleases } from '#shared/daemon-registry/outputs/releases.ts';
import { activeFreeze } from '#shared/releases/active-freeze.ts';
import type { ReleaseVerdictCard } from '#shared/releases/release-verdict-card.ts';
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
  const hasRoom = roomInAnswer();
  const told: { release: ReleaseRow; card: ReleaseVerdictCard | null }[] = [];
  for (const release of releases) {
    const entry = { release, card: live.has(release.id) ? verdictCard(judged, release) : null };
    // Each read-back takes milliseconds, so none is made for those that are left out.
    if (!hasRoom(entry)) break;
    told.push(entry);
  }
  return {
    releases: told.map(({ release }) => release),
    ...(told.length < releases.length && { total: releases.length }),
    verdictCards: told.flatMap(({ card }) => card ?? []),
    activeFreeze: activeFreeze(releases, dayOfSite(site, new Date())),
  };
}

/** The read-backs of some of a site's releases, however old they are. */
export function releaseCards(
  { gsc, workspace }: TaskStores,
  { siteUid, ids }: { siteUid: string; ids: readonly number[] },
): ReleaseVerdictCard[] {
  const judged = judgedSite({ gsc, workspace }, requireSite(workspace, { siteUid }));
  return judged.releases
    .filter(({ id }) => ids.includes(id))
    .flatMap((release) => verdictCard(judged, release) ?? []);
}
