import { DAY_MS } from '#shared/durations.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Whose page it is: the site's own, or a competitor's watched under the site. */
export type PageSubject = 'site' | 'competitor';

export interface PageContentHashRow {
  site_uid: string;
  page_url: string;
  observed_at: string;
  http_status: number;
  raw_html_sha256: string;
  hydrated_text_sha256: string | null;
  title: string | null;
  h1: string | null;
  canonical_url: string | null;
  word_count: number | null;
  subject: PageSubject;
  raw_visible_text_sha256: string | null;
  internal_links_json: string | null;
}

export interface PageObservation
  extends Optional<{
    observedAt: string;
    hydratedTextSha256: string | null;
    title: string | null;
    h1: string | null;
    canonicalUrl: string | null;
    wordCount: number | null;
    subject: PageSubject;
    rawVisibleTextSha256: string | null;
    internalLinks: readonly string[] | null;
  }> {
  siteUid: string;
  pageUrl: string;
  httpStatus: number;
  rawHtmlSha256: string;
}

/** How far back a page's observations are compared with each other. Where it linked to before is forgotten. */
export const DAYS_COMPARED = 60;

const MAX_LINK_PATHS = 512;
const MAX_LINK_PATH_LENGTH = 1024;
const MAX_LINK_PATHS_TOTAL_LENGTH = 32_768;
const LINK_PATH = /^\/(?!\/)[^\\?#\s]*$/;

/** Stores what a page looked like at one instant, in place of an earlier record of that instant. */
export function recordPageContentHash(workspace: WorkspaceStore, page: PageObservation): PageContentHashRow {
  const observedAt = page.observedAt ?? isoUtcNow();
  return writeTx(
    workspace.db,
    () =>
      get<PageContentHashRow>(
        workspace.db,
        `INSERT INTO page_content_hashes (site_uid, page_url, observed_at, http_status, raw_html_sha256,
           hydrated_text_sha256, title, h1, canonical_url, word_count, subject, raw_visible_text_sha256,
           internal_links_json)
         VALUES (:siteUid, :pageUrl, :observedAt, :httpStatus, :rawHtmlSha256,
           :hydratedTextSha256, :title, :h1, :canonicalUrl, :wordCount, :subject, :rawVisibleTextSha256,
           :internalLinks)
         ON CONFLICT (site_uid, page_url, observed_at) DO UPDATE SET
           http_status = excluded.http_status,
           raw_html_sha256 = excluded.raw_html_sha256,
           hydrated_text_sha256 = excluded.hydrated_text_sha256,
           title = excluded.title,
           h1 = excluded.h1,
           canonical_url = excluded.canonical_url,
           word_count = excluded.word_count,
           subject = excluded.subject,
           raw_visible_text_sha256 = excluded.raw_visible_text_sha256,
           internal_links_json = excluded.internal_links_json
         RETURNING *`,
        {
          siteUid: page.siteUid,
          pageUrl: page.pageUrl,
          observedAt,
          httpStatus: page.httpStatus,
          rawHtmlSha256: page.rawHtmlSha256,
          hydratedTextSha256: page.hydratedTextSha256 ?? null,
          title: page.title ?? null,
          h1: page.h1 ?? null,
          canonicalUrl: page.canonicalUrl ?? null,
          wordCount: page.wordCount ?? null,
          subject: page.subject ?? 'site',
          rawVisibleTextSha256: page.rawVisibleTextSha256 ?? null,
          internalLinks: pageLinkPaths(page.internalLinks),
        },
      )!,
  );
}

/** Forgets where a page linked to when nothing compares it any more: links are most of what observations take up. */
export function forgetOldLinks(
  { db }: WorkspaceStore,
  siteUid: string,
  pageUrl: string,
  now = new Date(),
): void {
  const before = isoUtcNow(new Date(now.getTime() - DAYS_COMPARED * DAY_MS));
  writeTx(db, () =>
    run(
      db,
      // Written anew without them: only the room of deleted rows can be used again, not that of rows made shorter.
      `INSERT OR REPLACE INTO page_content_hashes (site_uid, page_url, observed_at, http_status, raw_html_sha256,
         hydrated_text_sha256, title, h1, canonical_url, word_count, subject, raw_visible_text_sha256)
       SELECT site_uid, page_url, observed_at, http_status, raw_html_sha256,
         hydrated_text_sha256, title, h1, canonical_url, word_count, subject, raw_visible_text_sha256
       FROM page_content_hashes
       WHERE site_uid = :siteUid AND page_url = :pageUrl AND observed_at < :before
         AND internal_links_json IS NOT NULL`,
      { siteUid, pageUrl, before },
    ),
  );
}

/** A site's observations, newest first: of every page, or of one. */
export function listPageContentHashes(
  workspace: WorkspaceStore,
  siteUid: string,
  pageUrl: string | null = null,
  limit = 100,
  subject: PageSubject | null = null,
): PageContentHashRow[] {
  return all(
    workspace.db,
    `SELECT * FROM page_content_hashes
     WHERE site_uid = :siteUid ${pageUrl === null ? '' : 'AND page_url = :pageUrl'}
       AND (:subject IS NULL OR subject = :subject)
     ORDER BY observed_at DESC LIMIT :limit`,
    { siteUid, subject, limit, ...(pageUrl !== null && { pageUrl }) },
  );
}

/**
 * Observations of the site's own pages at which their HTML differed from the time before, oldest first: a few of each day
 * that has any.
 */
export function listChangedPages(
  workspace: WorkspaceStore,
  siteUid: string,
  from: string,
  { ofEachDay, inAll }: { ofEachDay: number; inAll: number },
): PageContentHashRow[] {
  return all<PageContentHashRow>(
    workspace.db,
    `WITH changed AS (
       SELECT rowid AS id, observed_at,
         row_number() OVER (PARTITION BY substr(observed_at, 1, 10) ORDER BY observed_at DESC) AS place
       FROM page_content_hashes AS page
       WHERE site_uid = :siteUid AND subject = 'site' AND observed_at >= :from
         AND raw_html_sha256 <> (
           SELECT raw_html_sha256 FROM page_content_hashes AS earlier
           WHERE earlier.site_uid = page.site_uid AND earlier.page_url = page.page_url
             AND earlier.observed_at < page.observed_at
           ORDER BY earlier.observed_at DESC LIMIT 1
         )
     )
     SELECT * FROM page_content_hashes WHERE rowid IN (
       SELECT id FROM changed WHERE place <= :ofEachDay
       -- Each day has its first before any has a second.
       ORDER BY place, observed_at DESC LIMIT :inAll
     )
     ORDER BY observed_at`,
    { siteUid, from, ofEachDay, inAll },
  );
}

/** The newest observation of every page of a site. */
export function listLatestPageContentHashes(
  workspace: WorkspaceStore,
  siteUid: string,
  subject: PageSubject | null = null,
): PageContentHashRow[] {
  // Written out rather than compared with null, so that the index on the subject serves.
  const wanted = `site_uid = :siteUid ${subject === null ? '' : 'AND subject = :subject'}`;
  return all(
    workspace.db,
    `SELECT page.* FROM page_content_hashes AS page
     JOIN (
       SELECT page_url, max(observed_at) AS observed_at FROM page_content_hashes
       WHERE ${wanted} GROUP BY page_url
     ) AS latest USING (page_url, observed_at)
     WHERE ${wanted} ORDER BY page.page_url`,
    { siteUid, ...(subject !== null && { subject }) },
  );
}

/**
 * A page's internal link paths as they are stored: one text for one set of links, whatever their order.
 * Null when the links are unknown or cannot be trusted; "[]" when the page links to nothing.
 */
export function pageLinkPaths(paths: readonly string[] | null | undefined): string | null {
  if (!paths) return null;
  const distinct = [...new Set(paths)];
  const trusted =
    distinct.length <= MAX_LINK_PATHS &&
    distinct.every((path) => path.length <= MAX_LINK_PATH_LENGTH && LINK_PATH.test(path)) &&
    sumOf(distinct, (path) => path.length) <= MAX_LINK_PATHS_TOTAL_LENGTH;
  return trusted ? JSON.stringify(distinct.sort()) : null;
}
