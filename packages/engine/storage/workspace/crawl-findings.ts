import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, type Params, run } from '../query.ts';
import { safeJsonObject } from '../safe-json-object.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What a crawl found, also that nothing links to a page, and nobody has mended yet. */
export const IS_OPEN_OF_CRAWL = "finding_kind IN ('crawl', 'link_starvation') AND resolved_at IS NULL";

export type FindingSeverity = 'high' | 'medium' | 'low' | 'info';

export interface CrawlFindingRow {
  id: string;
  site_uid: string;
  run_id: number | null;
  page_url: string;
  finding_kind: string;
  severity: FindingSeverity;
  title: string;
  detail: string;
  evidence_json: string;
  /** Null while the finding is open. */
  resolved_at: string | null;
  detected_at: string;
}

export type FindingInput = {
  pageUrl: string;
  severity: FindingSeverity;
  title: string;
  detail: string;
} & Optional<{
  id: string;
  runId: number | null;
  evidence: Record<string, unknown>;
  detectedAt: string;
}>;

/** A stored finding, to be stored again as it is. */
export function foundBefore(row: CrawlFindingRow): FindingInput {
  return {
    id: row.id,
    runId: row.run_id,
    pageUrl: row.page_url,
    severity: row.severity,
    title: row.title,
    detail: row.detail,
    evidence: safeJsonObject(row.evidence_json),
    detectedAt: row.detected_at,
  };
}

const INSERT_FINDING = `
  INSERT INTO crawl_findings (id, site_uid, run_id, page_url, finding_kind, severity, title, detail,
    evidence_json, detected_at)
  VALUES (:id, :siteUid, :runId, :pageUrl, :findingKind, :severity, :title, :detail, :evidence, :detectedAt)`;

/** Stores an open finding. One already there stays with its site, takes everything else anew and opens again. */
export function upsertCrawlFinding(
  { db }: WorkspaceStore,
  finding: FindingInput & { siteUid: string; findingKind: string },
): CrawlFindingRow {
  return writeTx(
    db,
    () =>
      get<CrawlFindingRow>(
        db,
        `${INSERT_FINDING}
         ON CONFLICT (id) DO UPDATE SET
           run_id = excluded.run_id,
           page_url = excluded.page_url,
           finding_kind = excluded.finding_kind,
           severity = excluded.severity,
           title = excluded.title,
           detail = excluded.detail,
           evidence_json = excluded.evidence_json,
           detected_at = excluded.detected_at,
           resolved_at = NULL
         RETURNING *`,
        findingParams(finding.siteUid, finding.findingKind, finding, isoUtcNow()),
      )!,
  );
}

/** Puts what an analysis found now in place of a site's open findings of that kind. Resolved ones are history. */
export function replaceFindingsForKind(
  { db }: WorkspaceStore,
  siteUid: string,
  findingKind: string,
  findings: readonly FindingInput[],
): number {
  const now = isoUtcNow();
  return writeTx(db, () => {
    run(
      db,
      `DELETE FROM crawl_findings
       WHERE site_uid = :siteUid AND finding_kind = :findingKind AND resolved_at IS NULL`,
      { siteUid, findingKind },
    );
    for (const finding of findings) {
      run(db, INSERT_FINDING, findingParams(siteUid, findingKind, finding, now));
    }
    return findings.length;
  });
}

/** Findings of one site or of all, newest first; only open ones unless asked otherwise. */
export function listCrawlFindings(
  { db }: WorkspaceStore,
  siteUid: string | null = null,
  {
    findingKind = null,
    unresolvedOnly = true,
    limit = 200,
  }: Optional<{ findingKind: string | null; unresolvedOnly: boolean; limit: number }> = {},
): CrawlFindingRow[] {
  return all(
    db,
    `SELECT * FROM crawl_findings
     WHERE ${siteUid === null ? 'true' : 'site_uid = :siteUid'}
       AND (:findingKind IS NULL OR finding_kind = :findingKind)
       ${unresolvedOnly ? 'AND resolved_at IS NULL' : ''}
     ORDER BY detected_at DESC LIMIT max(1, min(:limit, 2000))`,
    { findingKind, limit, ...(siteUid !== null && { siteUid }) },
  );
}

/** Answers whether an open finding was resolved; one resolved earlier keeps its time. */
export function resolveCrawlFinding({ db }: WorkspaceStore, id: string): boolean {
  const resolved = writeTx(db, () =>
    run(db, 'UPDATE crawl_findings SET resolved_at = :now WHERE id = :id AND resolved_at IS NULL', {
      id,
      now: isoUtcNow(),
    }),
  );
  return resolved > 0;
}

function findingParams(siteUid: string, findingKind: string, finding: FindingInput, now: string): Params {
  return {
    id: finding.id ?? `fnd_${uuidv7()}`,
    siteUid,
    runId: finding.runId ?? null,
    pageUrl: finding.pageUrl,
    findingKind,
    severity: finding.severity,
    title: finding.title,
    detail: finding.detail,
    evidence: JSON.stringify(finding.evidence ?? {}),
    detectedAt: finding.detectedAt ?? now,
  };
}
