import { all } from '#engine/storage/query.ts';
import { DAYS_COMPARED, type PageContentHashRow } from '#engine/storage/workspace/page-content-hashes.ts';
import { listReleases, type ReleaseRow, releasePages } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { DAY_MS } from '#shared/durations.ts';
import { releaseCoversPage } from '#shared/releases/route-freeze.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';

/** What two successful checks of one page, one after the other, found different. */
export interface FoundChange {
  url: string;
  /** The day of the check that found it. The page itself changed at some time since the check before. */
  day: string;
  previousDay: string;
  fields: ChangedField[];
  before: PageContentHashRow;
  after: PageContentHashRow;
  /** The logged release that it belongs to. Without one, the owner is asked about it. */
  release: ReleaseRow | null;
}

export type ChangedField = keyof typeof COLUMNS;

const DAYS = 30;

const COLUMNS = {
  title: 'title',
  heading: 'h1',
  canonical: 'canonical_url',
  text: 'raw_visible_text_sha256',
  links: 'internal_links_json',
} as const satisfies Record<string, keyof PageContentHashRow>;

/** The changes of a site's own pages in the last thirty days, newest first. */
export function foundChanges(workspace: WorkspaceStore, site: SiteRow, now: Date): FoundChange[] {
  const daysAgo = (days: number) => isoUtcNow(new Date(now.getTime() - days * DAY_MS));
  const since = daysAgo(DAYS);
  const releases = listReleases(workspace, site.site_uid);
  const changes: FoundChange[] = [];
  for (const ofPage of Map.groupBy(
    successfulChecks(workspace, site, daysAgo(DAYS_COMPARED)),
    (check) => check.page_url,
  ).values()) {
    for (const [index, after] of ofPage.entries()) {
      const before = ofPage[index - 1];
      const fields = before ? changedFields(before, after) : [];
      if (!before || fields.length === 0 || after.observed_at < since) continue;
      const day = dayOfSite(site, new Date(after.observed_at));
      const previousDay = dayOfSite(site, new Date(before.observed_at));
      const release = releases.find((one) => explains(one, after.page_url, previousDay, day)) ?? null;
      changes.push({ url: after.page_url, day, previousDay, fields, before, after, release });
    }
  }
  return changes.sort((a, b) => b.after.observed_at.localeCompare(a.after.observed_at));
}

function successfulChecks(
  { db }: WorkspaceStore,
  { site_uid: siteUid }: SiteRow,
  since: string,
): PageContentHashRow[] {
  return all(
    db,
    `SELECT * FROM page_content_hashes
     WHERE site_uid = :siteUid AND subject = 'site' AND http_status = 200 AND observed_at >= :since
     ORDER BY page_url, observed_at`,
    { siteUid, since },
  );
}

function changedFields(before: PageContentHashRow, after: PageContentHashRow): ChangedField[] {
  return (Object.keys(COLUMNS) as ChangedField[]).filter((field) => {
    const [was, is] = [before[COLUMNS[field]], after[COLUMNS[field]]];
    // A page can be without a title, but not without a text: there the check couldn't tell.
    const isUnknown = (field === 'text' || field === 'links') && (was === null || is === null);
    return was !== is && !isUnknown;
  });
}

/** Whether a release went live between two checks of a page that it touches. */
function explains(release: ReleaseRow, url: string, previousDay: string, day: string): boolean {
  if (release.release_date < previousDay || release.release_date > day) return false;
  return releaseCoversPage(releasePages(release), URL.parse(url)?.pathname ?? url);
}
