import { all } from '../query.ts';
import { IS_OPEN_OF_CRAWL } from './crawl-findings.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What the portfolio shows of a site besides its traffic. */
export interface PortfolioFigures {
  site_uid: string;
  last_run_at: string | null;
  /** What crawls of the site found and nobody has mended yet. */
  open_crawl_findings: number;
  /** What the site answered when last checked; null also when it didn't answer. */
  http_status: number | null;
  has_lead_receipts: 0 | 1;
}

export function listPortfolioFigures(workspace: WorkspaceStore): PortfolioFigures[] {
  return all(
    workspace.db,
    `SELECT site_uid, last_run_at,
       (SELECT count(*) FROM crawl_findings WHERE site_uid = site.site_uid AND ${IS_OPEN_OF_CRAWL})
         AS open_crawl_findings,
       (SELECT http_status FROM site_checks WHERE site_uid = site.site_uid ORDER BY checked_at DESC LIMIT 1)
         AS http_status,
       EXISTS (SELECT 1 FROM lead_receipts WHERE site_uid = site.site_uid) AS has_lead_receipts
     FROM v_sites AS site`,
  );
}

export interface Ga4Period {
  site_uid: string;
  organic_sessions: number | null;
  key_events: number | null;
}

/**
 * The latest 28 days of each site's Google Analytics property, where all were collected and the last of them isn't
 * before the given day.
 */
export function listGa4Periods(workspace: WorkspaceStore, notBefore: string): Ga4Period[] {
  return all(
    workspace.db,
    `WITH latest AS (
       SELECT site_uid, max(date) AS last FROM v_ga4_daily
       WHERE date >= :notBefore AND organic_sessions IS NOT NULL GROUP BY site_uid
     )
     SELECT site_uid, iif(count(organic_sessions) = 28, sum(organic_sessions), NULL) AS organic_sessions,
       iif(count(key_events_raw) = 28, sum(key_events_raw), NULL) AS key_events
     FROM latest JOIN v_ga4_daily USING (site_uid)
     WHERE date BETWEEN date(last, '-27 days') AND last
     GROUP BY site_uid`,
    { notBefore },
  );
}
