/*
 * Stores, lists and deletes the decisions taken about a site, one table row for each. Writes go
 * through `writeTx` and hand back the stored row or whether a row went, so callers need no second
 * read. The id decides between adding and replacing: a decision without one is new, even if its
 * title and category match an older one.
 */
import type { SiteDecision } from '#shared/daemon-registry/outputs/facts.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type SiteDecisionStatus = 'active' | 'superseded' | 'rejected';

export type SiteDecisionRow = SiteDecision;

export type SiteDecisionInput = {
  siteUid: string;
  category: string;
  title: string;
  rationale: string;
} & Optional<{
  /**
   * Left out, a fresh `dec_` id is made.
   */
  id: string;
  /**
   * Left out means 'active', also on a decision that was superseded before.
   */
  status: SiteDecisionStatus;
  /** Any JSON value. */
  metadata: unknown;
  /**
   * Counts for a new row alone; an existing one keeps its date.
   */
  decidedAt: string;
}>;

/** Stores a decision. One already there keeps its site and when it was decided, and takes everything else anew. */
export function upsertSiteDecision({ db }: WorkspaceStore, decision: SiteDecisionInput): SiteDecisionRow {
  // Read once, so a new decision without its own date gets equal `decided_at` and `updated_at`.
  const now = isoUtcNow();
  return writeTx(
    db,
    () =>
      get<SiteDecisionRow>(
        db,
        `INSERT INTO site_decisions (id, site_uid, category, title, rationale, status, metadata_json, decided_at,
           updated_at)
         VALUES (:id, :siteUid, :category, :title, :rationale, :status, :metadata, :decidedAt, :now)
         ON CONFLICT (id) DO UPDATE SET
           category = excluded.category,
           title = excluded.title,
           rationale = excluded.rationale,
           status = excluded.status,
           metadata_json = excluded.metadata_json,
           updated_at = excluded.updated_at
         RETURNING *`,
        {
          id: decision.id ?? `dec_${uuidv7()}`,
          siteUid: decision.siteUid,
          category: decision.category,
          title: decision.title,
          rationale: decision.rationale,
          status: decision.status ?? 'active',
          metadata: JSON.stringify(decision.metadata ?? {}),
          decidedAt: decision.decidedAt ?? now,
          now,
        },
      )!,
  );
}

/**
 * Dates are compared as text, so newest first holds as long as they share one ISO format in UTC.
 */
export function listSiteDecisions({ db }: WorkspaceStore, siteUid: string): SiteDecisionRow[] {
  return all(db, 'SELECT * FROM site_decisions WHERE site_uid = :siteUid ORDER BY decided_at DESC', {
    siteUid,
  });
}

export function deleteSiteDecision({ db }: WorkspaceStore, id: string): boolean {
  // The count of deleted rows becomes the answer: false when no decision has this id.
  return writeTx(db, () => run(db, 'DELETE FROM site_decisions WHERE id = :id', { id })) > 0;
}
