import { all, get } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What is on record of an order's way from the comparison that it came from to the live site. */
export interface WorkOrderEvidenceRow {
  id: number;
  site_uid: string;
  work_order_id: string;
  kind: 'investigation' | 'deployment' | 'live';
  /** Null for an investigation, which comes before any release. */
  release_id: number | null;
  commit_sha: string | null;
  recorded_at: string;
  evidence_json: string;
}

export interface NewEvidence {
  siteUid: string;
  workOrderId: string;
  kind: 'deployment' | 'live';
  releaseId: number;
  commitSha: string | null;
  evidence: object;
  now: string;
}

export function addWorkOrderEvidence(
  { db }: WorkspaceStore,
  { evidence, ...columns }: NewEvidence,
): WorkOrderEvidenceRow {
  return writeTx(
    db,
    () =>
      get<WorkOrderEvidenceRow>(
        db,
        `INSERT INTO work_order_verification (site_uid, work_order_id, kind, release_id, commit_sha, recorded_at,
           evidence_json)
         VALUES (:siteUid, :workOrderId, :kind, :releaseId, :commitSha, :now, :evidence) RETURNING *`,
        { ...columns, evidence: JSON.stringify(evidence) },
      )!,
  );
}

/** The evidence of all the site's orders, the oldest first. */
export function listWorkOrderEvidence({ db }: WorkspaceStore, siteUid: string): WorkOrderEvidenceRow[] {
  return all(db, 'SELECT * FROM work_order_verification WHERE site_uid = :siteUid ORDER BY id', { siteUid });
}
