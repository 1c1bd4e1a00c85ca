/*
 * Turns failed checks of a site into a crawl finding and resolves it once the site answers. A
 * finding is open while `resolved_at` is null, and that state steers the module:
 * `recordSiteUnreachable` refreshes the open finding or inserts one, and `clearSiteUnreachable`
 * closes it, so that the next failure starts anew. The first-seen time travels from check to check
 * inside the evidence JSON.
 */
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { get, run } from '../query.ts';
import { safeJsonObject } from '../safe-json-object.ts';
import { writeTx } from '../write-tx.ts';
import type { CrawlFindingRow } from './crawl-findings.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/**
 * A site that does not answer has one open finding. Each further failed check refreshes it and leaves its identity
 * and first-seen time, so it stays one entry of the Inbox however long the outage lasts.
 */
export const SITE_UNREACHABLE_FINDING_KIND = 'site_unreachable';

export type FailedSiteCheck = {
  siteUid: string;
  /** The address tried. */
  pageUrl: string;
  reason: string;
  /**
   * Becomes the first-seen time when no finding is open, and the last-checked time in either case.
   */
  checkedAt: string;
} & Optional<{
  /**
   * Left out or null, a refresh keeps the run already stored.
   */
  runId: number | null;
  httpStatus: number | null;
  message: string | null;
  source: string | null;
}>;

/**
 * Takes the oldest if several are open; null when the site has none.
 */
export function getOpenSiteUnreachable({ db }: WorkspaceStore, siteUid: string): CrawlFindingRow | null {
  return get(
    db,
    `SELECT * FROM crawl_findings
     WHERE site_uid = :siteUid AND finding_kind = :kind AND resolved_at IS NULL
     ORDER BY detected_at LIMIT 1`,
    { siteUid, kind: SITE_UNREACHABLE_FINDING_KIND },
  );
}

export function recordSiteUnreachable(workspace: WorkspaceStore, check: FailedSiteCheck): CrawlFindingRow {
  const { db } = workspace;
  const { siteUid, runId = null, pageUrl, reason, httpStatus, message, source, checkedAt } = check;
  return writeTx(db, () => {
    // Read within the writing transaction, so the choice between refresh and insert rests on the
    // same state as the write.
    const open = getOpenSiteUnreachable(workspace, siteUid);
    // Carried over from the open finding; taking `checkedAt` here would move the start of the
    // outage with each check.
    const firstSeenAt = open ? firstSeen(open) : checkedAt;
    // The loose comparison catches null and undefined: 'refused' with 503 gives "refused, HTTP
    // 503", without a status just "refused".
    const cause = httpStatus == null ? reason : `${reason}, HTTP ${httpStatus}`;
    const latest = {
      runId,
      pageUrl,
      detail: `${pageUrl} could not be reached (${cause}). First seen ${firstSeenAt}; last checked ${checkedAt}.`,
      evidence: JSON.stringify({
        reason,
        httpStatus,
        message,
        source,
        firstSeenAt,
        lastCheckedAt: checkedAt,
      }),
    };
    // The update leaves `id`, `severity`, `title` and `detected_at` alone, which keeps it the same
    // finding.
    if (open) {
      return get<CrawlFindingRow>(
        db,
        `UPDATE crawl_findings
         SET run_id = coalesce(:runId, run_id), page_url = :pageUrl, detail = :detail, evidence_json = :evidence
         WHERE id = :id RETURNING *`,
        { ...latest, id: open.id },
      )!;
    }
    return get<CrawlFindingRow>(
      db,
      `INSERT INTO crawl_findings (id, site_uid, run_id, page_url, finding_kind, severity, title, detail,
         evidence_json, detected_at)
       VALUES (:id, :siteUid, :runId, :pageUrl, :kind, 'high', 'Site unreachable', :detail, :evidence, :checkedAt)
       RETURNING *`,
      { ...latest, id: `fnd_${uuidv7()}`, siteUid, kind: SITE_UNREACHABLE_FINDING_KIND, checkedAt },
    )!;
  });
}

/** The site answered again. Answers whether it had been unreachable. */
export function clearSiteUnreachable(
  { db }: WorkspaceStore,
  siteUid: string,
  resolvedAt = isoUtcNow(),
): boolean {
  // Closes all open findings of this kind for the site, not just the one that
  // `getOpenSiteUnreachable` would pick.
  const cleared = writeTx(db, () =>
    run(
      db,
      `UPDATE crawl_findings SET resolved_at = :resolvedAt
       WHERE site_uid = :siteUid AND finding_kind = :kind AND resolved_at IS NULL`,
      { siteUid, kind: SITE_UNREACHABLE_FINDING_KIND, resolvedAt },
    ),
  );
  return cleared > 0;
}

/**
 * Prefers the time in the evidence and falls back to `detected_at` when no text is stored there.
 */
function firstSeen(finding: CrawlFindingRow): string {
  const { firstSeenAt } = safeJsonObject(finding.evidence_json);
  return typeof firstSeenAt === 'string' ? firstSeenAt : finding.detected_at;
}
