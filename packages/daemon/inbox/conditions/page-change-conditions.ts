import { all } from '#engine/storage/query.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { upperFirst } from '#shared/key-to-words.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { plainDate } from '#shared/plain-date.ts';
import { releaseCoversPage } from '#shared/releases/route-freeze.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { type Condition, condition } from '../condition.ts';
import { ongoing } from '../occurrence.ts';

interface PageChange {
  site_uid: string;
  page_url: string;
  observed_at: string;
  previous_at: string;
}

interface Release {
  site_uid: string;
  release_date: string;
  affected_prefixes_json: string;
}

/** As long as the site's own list of changes looks back. */
const LISTED_FOR_MS = 30 * 86_400_000;
const MOST_PAGES = 100;

/** For each site the latest day on which pages were found changed that no release accounts for. */
export function pageChangeConditions(
  workspace: WorkspaceStore,
  sites: ReadonlyMap<string, SiteRow>,
  now: Date,
): Condition[] {
  const changes = listChanges(workspace, isoUtcNow(new Date(now.getTime() - LISTED_FOR_MS)));
  const releases = changes.length === 0 ? [] : listReleases(workspace);
  return [...Map.groupBy(changes, ({ site_uid }) => site_uid)].flatMap(([siteUid, own]) => {
    const site = sites.get(siteUid);
    if (!site) return [];
    const ownReleases = releases.filter(({ site_uid }) => site_uid === siteUid);
    const unlogged = own.filter((change) => !isLogged(change, site, ownReleases));
    const days = Map.groupBy(unlogged, ({ observed_at }) => dayOfSite(site, new Date(observed_at)));
    const day = [...days.keys()].sort().at(-1);
    return day === undefined ? [] : changedPages(site, day, days.get(day)!);
  });
}

function changedPages(site: SiteRow, day: string, changes: PageChange[]): Condition {
  const urls = [...new Set(changes.map(({ page_url }) => page_url))].sort();
  const [first] = urls as [string];
  const seen = `seen on ${plainDate(day)}, and no release says why`;
  return condition(site, {
    id: `page_changed:${site.site_uid}`,
    kind: 'page_changed',
    severity: 'info',
    title: urls.length === 1 ? 'A page has changed' : `${urls.length} pages have changed`,
    detail: urls.length === 1 ? `${first}: ${seen}.` : `${upperFirst(seen)}.`,
    occurrence: ongoing(urls.length, day),
    focus: inboxFocus.pageChanges(day),
    group: {
      rule: 'page_changed',
      meaning: INBOX_KINDS.page_changed.meaning,
      pageCount: urls.length,
      pages: urls.slice(0, MOST_PAGES).map((url) => ({ url, severity: 'info', note: null })),
    },
  });
}

/** Whether a release between the two looks at the page tells why it changed. */
function isLogged({ page_url, observed_at, previous_at }: PageChange, site: SiteRow, releases: Release[]) {
  const [from, to] = [previous_at, observed_at].map((at) => dayOfSite(site, new Date(at))) as [
    string,
    string,
  ];
  const path = parsePageUrl(page_url)?.path ?? '/';
  return releases.some(
    ({ release_date: day, affected_prefixes_json }) =>
      from <= day && day <= to && releaseCoversPage(JSON.parse(affected_prefixes_json), path),
  );
}

function listReleases({ db }: WorkspaceStore): Release[] {
  return all(db, 'SELECT site_uid, release_date, affected_prefixes_json FROM site_releases');
}

/** What differs between two successful looks at a page, one after the other. */
function listChanges({ db }: WorkspaceStore, since: string): PageChange[] {
  return all(
    db,
    `SELECT latest.site_uid, latest.page_url, latest.observed_at, before.observed_at AS previous_at
     FROM page_content_hashes AS latest JOIN page_content_hashes AS before
       ON before.site_uid = latest.site_uid AND before.page_url = latest.page_url AND before.observed_at = (
         SELECT max(observed_at) FROM page_content_hashes AS earlier
         WHERE earlier.site_uid = latest.site_uid AND earlier.page_url = latest.page_url
           AND earlier.observed_at < latest.observed_at AND earlier.http_status BETWEEN 200 AND 299
       )
     WHERE latest.observed_at >= :since AND latest.subject = 'site' AND latest.http_status BETWEEN 200 AND 299
       AND (
         latest.title IS NOT before.title OR latest.h1 IS NOT before.h1
         OR latest.canonical_url IS NOT before.canonical_url
         -- Only where both looks could tell.
         OR latest.raw_visible_text_sha256 <> before.raw_visible_text_sha256
         OR latest.internal_links_json <> before.internal_links_json
       )`,
    { since },
  );
}
