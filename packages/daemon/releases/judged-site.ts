import { listReleases, type ReleaseRow, releasePages } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { releasesOverlap } from '#shared/releases/route-freeze.ts';
import { type SearchProperty, searchPropertyOf } from '../sites/search-property.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { liveReleases } from './live-releases.ts';
import { type SiteDays, siteDays } from './site-days.ts';

/** What the releases of a site are judged by, read once for all of them. */
export interface JudgedSite {
  site: SiteRow;
  property: SearchProperty | null;
  /** Null without a property. */
  days: SiteDays | null;
  /** Those that are live, as far as anybody knows. */
  releases: readonly ReleaseRow[];
  /** The same by their dates, so that thousands needn't each be held against all others. */
  releasesOn: ReadonlyMap<string, readonly ReleaseRow[]>;
}

export function judgedSite(stores: Pick<TaskStores, 'gsc' | 'workspace'>, site: SiteRow): JudgedSite {
  const { gsc, workspace } = stores;
  const property = searchPropertyOf(gsc, site);
  const releases = listReleases(workspace, site.site_uid).filter(liveReleases(workspace));
  return {
    site,
    property,
    days: property && siteDays(stores, site, property),
    releases,
    releasesOn: Map.groupBy(releases, ({ release_date: date }) => date),
  };
}

/** Whether some page of a release was touched by another one within the days compared, which may have earned the verdict. */
export function sharesItsWeeks(
  { releasesOn }: JudgedSite,
  release: ReleaseRow,
  { preStart, postEnd }: { preStart: string | null; postEnd: string | null },
): boolean {
  if (preStart === null || postEnd === null) return false;
  const pages = releasePages(release);
  return datesBetween(preStart, postEnd).some((date) =>
    releasesOn
      .get(date)
      ?.some((other) => other.id !== release.id && releasesOverlap(pages, releasePages(other))),
  );
}
