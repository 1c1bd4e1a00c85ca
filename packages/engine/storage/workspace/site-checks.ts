import type { Optional } from '#shared/optional.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import { NOT_BEING_PURGED } from './site-removal.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What came of asking a site for a page: an answer that is fine, one that isn't, or why there was none. */
export type SiteCheckOutcome =
  | 'ok'
  | 'http_status'
  | 'timeout'
  | 'dns_failure'
  | 'tls_failure'
  | 'connection_failure'
  | 'too_many_redirects'
  | 'network_error'
  | 'blocked_by_guard';

export interface SiteCheckRow {
  id: number;
  site_uid: string;
  checked_at: string;
  /** Names the place that the site was asked from, such as this computer. */
  vantage: string;
  outcome: SiteCheckOutcome;
  http_status: number | null;
  elapsed_ms: number | null;
  /** Where the answer came from, after all redirects. */
  final_url: string | null;
  detail: string | null;
  /** The first check after the computer slept, before which there is a gap. */
  after_wake: 0 | 1;
}

export interface SiteCheckInput
  extends Optional<{
    httpStatus: number | null;
    elapsedMs: number | null;
    finalUrl: string | null;
    detail: string | null;
    afterWake: boolean;
  }> {
  siteUid: string;
  checkedAt: string;
  vantage: string;
  outcome: SiteCheckOutcome;
}

export function addSiteCheck({ db }: WorkspaceStore, check: SiteCheckInput): void {
  writeTx(db, () =>
    run(
      db,
      `INSERT INTO site_checks (site_uid, checked_at, vantage, outcome, http_status, elapsed_ms, final_url, detail,
         after_wake)
       VALUES (:siteUid, :checkedAt, :vantage, :outcome, :httpStatus, :elapsedMs, :finalUrl, :detail, :afterWake)`,
      {
        siteUid: check.siteUid,
        checkedAt: check.checkedAt,
        vantage: check.vantage,
        outcome: check.outcome,
        httpStatus: check.httpStatus ?? null,
        elapsedMs: check.elapsedMs ?? null,
        finalUrl: check.finalUrl ?? null,
        detail: check.detail ?? null,
        afterWake: check.afterWake ? 1 : 0,
      },
    ),
  );
}

export function getLatestSiteCheck({ db }: WorkspaceStore, siteUid: string): SiteCheckRow | null {
  return get(
    db,
    'SELECT * FROM site_checks WHERE site_uid = :siteUid ORDER BY checked_at DESC, id DESC LIMIT 1',
    { siteUid },
  );
}

/** The latest check of each site, and when the site last answered well, as far back as checks are kept. */
export function listLatestSiteChecks({
  db,
}: WorkspaceStore): (SiteCheckRow & { last_ok_at: string | null })[] {
  return all(
    db,
    `SELECT latest.*, (
         SELECT checked_at FROM site_checks
         WHERE site_uid = latest.site_uid AND outcome = 'ok' ORDER BY checked_at DESC LIMIT 1
       ) AS last_ok_at
     FROM sites JOIN site_checks AS latest ON latest.id = (
       SELECT id FROM site_checks WHERE site_uid = sites.site_uid ORDER BY checked_at DESC, id DESC LIMIT 1
     )
     WHERE ${NOT_BEING_PURGED}`,
  );
}

/**
 * Forgets the checks from before a time, but for the last at which a site answered well: one that turns programs away is
 * only known to be down because it once let them in. Answers how many were forgotten.
 */
export function deleteSiteChecks({ db }: WorkspaceStore, before: string): number {
  return writeTx(db, () =>
    run(
      db,
      `DELETE FROM site_checks WHERE checked_at < :before AND id NOT IN (
         SELECT id FROM (SELECT id, max(checked_at) FROM site_checks WHERE outcome = 'ok' GROUP BY site_uid)
       )`,
      { before },
    ),
  );
}
