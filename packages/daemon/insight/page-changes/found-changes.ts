import { all, get } from '#engine/storage/query.ts';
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
/** What a link may bring to a page's text: entries in the menu and the footer, and some lines about where it leads. */
const WORDS_OF_LINK = 40;

const COLUMNS = {
  title: 'title',
  heading: 'h1',
  canonical: 'canonical_url',
  text: 'raw_visible_text_sha256',
  links: 'internal_links_json',
} as const satisfies Record<string, keyof PageContentHashRow>;

/** The changes of a site's own pages in the last thirty days, newest first. */
export function foundChanges(workspace: WorkspaceStore, site: SiteRow, now: Date): FoundChange[] {
  const releases = listReleases(workspace, site.site_uid);
  const changes = changedChecks(workspace, site, now).flatMap(({ before_id: id, ...after }) => {
    const before = get<PageContentHashRow>(
      workspace.db,
      'SELECT * FROM page_content_hashes WHERE rowid = :id',
      { id },
    );
    // The site may have been removed since, as this is read in a thread of its own.
    if (!before) return [];
    const change = {
      url: after.page_url,
      day: dayOfSite(site, new Date(after.observed_at)),
      previousDay: dayOfSite(site, new Date(before.observed_at)),
      fields: changedFields(before, after),
      before,
      after,
    };
    return { ...change, release: releaseOf(change, releases) };
  });
  return changes.sort((a, b) => b.after.observed_at.localeCompare(a.after.observed_at));
}

/**
 * Compared by the database: a workspace holds hundreds of thousands of checks, each with all links of its page, and few
 * of them found a change.
 */
function changedChecks(
  { db }: WorkspaceStore,
  { site_uid: siteUid }: SiteRow,
  now: Date,
): (PageContentHashRow & { before_id: number })[] {
  const daysAgo = (days: number) => isoUtcNow(new Date(now.getTime() - days * DAY_MS));
  return all(
    db,
    // From page to page by the index, which then has each one's last checks at hand. Most are years old.
    `WITH RECURSIVE page (url) AS (
       SELECT min(page_url) FROM page_content_hashes WHERE site_uid = :siteUid AND subject = 'site'
       UNION ALL
       SELECT (
         SELECT min(page_url) FROM page_content_hashes
         WHERE site_uid = :siteUid AND subject = 'site' AND page_url > url
       ) FROM page WHERE url IS NOT NULL
     )
     SELECT after.*, before.rowid AS before_id
     FROM page CROSS JOIN page_content_hashes AS after ON after.page_url = url
     JOIN page_content_hashes AS before ON before.rowid = (
       SELECT rowid FROM page_content_hashes AS earlier
       WHERE earlier.site_uid = after.site_uid AND earlier.page_url = after.page_url
         AND earlier.subject = 'site' AND earlier.http_status = 200
         AND earlier.observed_at >= :earliest AND earlier.observed_at < after.observed_at
       ORDER BY earlier.observed_at DESC LIMIT 1
     )
     WHERE after.site_uid = :siteUid AND after.subject = 'site' AND after.http_status = 200
       AND after.observed_at >= :since AND (
         after.title IS NOT before.title OR after.h1 IS NOT before.h1
         OR after.canonical_url IS NOT before.canonical_url
         OR after.raw_visible_text_sha256 <> before.raw_visible_text_sha256
         OR after.internal_links_json <> before.internal_links_json
       )
     ORDER BY after.page_url, after.observed_at`,
    { siteUid, since: daysAgo(DAYS), earliest: daysAgo(DAYS_COMPARED) },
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

/**
 * The release that went live between two checks of a page that it touches. A new or removed page also changes the menus
 * of all others, which then have nothing else that is new.
 */
function releaseOf(change: Omit<FoundChange, 'release'>, releases: readonly ReleaseRow[]): ReleaseRow | null {
  const { url, day, previousDay, fields, before, after } = change;
  const ofDays = releases.filter(({ release_date: date }) => date >= previousDay && date <= day);
  const touching = (path: string) => ofDays.find((one) => releaseCoversPage(releasePages(one), path)) ?? null;
  const own = touching(URL.parse(url)?.pathname ?? url);
  if (own || !fields.includes('links') || ofDays.length === 0) return own;

  const [was, is] = [linksOf(before), linksOf(after)];
  // A link that gave way to a new one needs no release of its own: lists of the latest pages lose their oldest.
  const links = [...was.symmetricDifference(is)].filter(
    (link) => is.has(link) || is.isSubsetOf(was) || touching(link),
  );
  const [first = null, ...others] = links.map(touching);
  return isMenuChange(change, links.length) && !others.includes(null) ? first : null;
}

/** Of a check that knows them */
export function linksOf({ internal_links_json: links }: PageContentHashRow): Set<string> {
  return new Set(JSON.parse(links!));
}

/** Whether other links, and what is said of them, may be all that changed: a new page changes the menus of all others. */
export function isMenuChange(
  { fields, before, after }: Omit<FoundChange, 'release'>,
  links: number,
): boolean {
  // An unknown count is no few words.
  const words = Math.abs((after.word_count ?? Number.NaN) - (before.word_count ?? Number.NaN));
  const mayBeMenu = fields.includes('links') && fields.every((field) => ['text', 'links'].includes(field));
  return mayBeMenu && words <= links * WORDS_OF_LINK;
}
