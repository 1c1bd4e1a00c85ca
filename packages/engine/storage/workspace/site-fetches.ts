import type { Optional } from '#shared/optional.ts';
import { get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What was fetched: the site's robots.txt, a sitemap, or a page that earns traffic. */
export type SiteFetchTarget = 'robots' | 'sitemap' | 'url';

export interface SiteFetchRow {
  id: number;
  site_uid: string;
  target: SiteFetchTarget;
  url: string;
  fetched_at: string;
  http_status: number | null;
  final_url: string | null;
  body: string | null;
  /** How many addresses a sitemap lists; null also when they could not all be counted. */
  url_count: number | null;
  error: string | null;
  /** The version that the owner has seen, with which later ones are compared. */
  is_baseline: 0 | 1;
}

export interface SiteFetchInput
  extends Optional<{
    httpStatus: number | null;
    finalUrl: string | null;
    body: string | null;
    urlCount: number | null;
    error: string | null;
  }> {
  siteUid: string;
  target: SiteFetchTarget;
  url: string;
  fetchedAt: string;
}

export function addSiteFetch({ db }: WorkspaceStore, fetch: SiteFetchInput): SiteFetchRow {
  return writeTx(
    db,
    () =>
      get<SiteFetchRow>(
        db,
        `INSERT INTO site_fetches (site_uid, target, url, fetched_at, http_status, final_url, body, url_count,
           error)
         VALUES (:siteUid, :target, :url, :fetchedAt, :httpStatus, :finalUrl, :body, :urlCount, :error)
         RETURNING *`,
        {
          siteUid: fetch.siteUid,
          target: fetch.target,
          url: fetch.url,
          fetchedAt: fetch.fetchedAt,
          httpStatus: fetch.httpStatus ?? null,
          finalUrl: fetch.finalUrl ?? null,
          body: fetch.body ?? null,
          urlCount: fetch.urlCount ?? null,
          error: fetch.error ?? null,
        },
      )!,
  );
}

export function getLatestSiteFetch(
  { db }: WorkspaceStore,
  siteUid: string,
  target: SiteFetchTarget,
): SiteFetchRow | null {
  return get(
    db,
    `SELECT * FROM site_fetches WHERE site_uid = :siteUid AND target = :target
     ORDER BY fetched_at DESC, id DESC LIMIT 1`,
    { siteUid, target },
  );
}

/** Makes one version of a file the one that later ones are compared with, in place of any before. */
export function saveAsBaseline({ db }: WorkspaceStore, siteUid: string, fetchId: number): void {
  writeTx(db, () =>
    run(
      db,
      `UPDATE site_fetches SET is_baseline = site_fetches.id = :fetchId
       FROM (SELECT target, url FROM site_fetches WHERE id = :fetchId) AS latest
       WHERE site_uid = :siteUid AND site_fetches.target = latest.target AND site_fetches.url = latest.url`,
      { siteUid, fetchId },
    ),
  );
}

/** Forgets what was fetched before a time, except the latest of each and what later versions are compared with. */
export function deleteSiteFetches({ db }: WorkspaceStore, before: string): number {
  return writeTx(db, () =>
    run(
      db,
      `DELETE FROM site_fetches
       WHERE fetched_at < :before AND is_baseline = 0
         AND id NOT IN (SELECT max(id) FROM site_fetches GROUP BY site_uid, target, url)`,
      { before },
    ),
  );
}
