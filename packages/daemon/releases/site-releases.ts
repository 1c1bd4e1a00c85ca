import { listReleases } from '#engine/storage/workspace/releases.ts';
import type { SiteReleases } from '#shared/daemon-registry/outputs/releases.ts';
import { activeFreeze } from '#shared/releases/active-freeze.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { requireSite } from '../sites/require-site.ts';
import type { TaskStores } from '../store-work/store-tasks.ts';
import { liveReleases } from './compared-releases.ts';
import { verdictCard } from './verdict-card.ts';

/** A site's releases, newest first, each with its read-back unless nobody knows yet when it went live. */
export function siteReleases({ gsc, workspace }: TaskStores, siteUid: string): SiteReleases {
  const site = requireSite(workspace, { siteUid });
  const releases = listReleases(workspace, siteUid);
  const live = releases.filter(liveReleases(workspace));
  return {
    releases,
    verdictCards: live.flatMap((release) => verdictCard(gsc, site, release) ?? []),
    activeFreeze: activeFreeze(releases, dayOfSite(site, new Date())),
  };
}
