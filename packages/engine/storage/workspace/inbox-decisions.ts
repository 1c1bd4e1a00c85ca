/*
 * Stores what was decided about inbox entries, one row per decision, with the severity and
 * occurrence the condition had at that moment. Saving writes a row, listing reads the rows back
 * into a map under their entry key, and a row from that map can be handed on for deletion. Listing
 * does not look at the clock, so a snooze whose time has passed is still returned.
 */
import type { TriageItem, TriageSeverity } from '#shared/daemon-registry/outputs/inbox.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What the owner decided about a condition, as it was then. */
export interface InboxDecisionRow {
  entry_key: string;
  site_uid: string | null;
  kind: string;
  decision: 'dismissed' | 'snoozed';
  snoozed_until: string | null;
  severity: TriageSeverity;
  occurrence: string | null;
  decided_at: string;
}

type DecidedCondition = Pick<TriageItem, 'site_uid' | 'kind' | 'severity' | 'occurrence'> & { id: string };

export function listInboxDecisions({ db }: WorkspaceStore): Map<string, InboxDecisionRow> {
  const rows = all<InboxDecisionRow>(db, 'SELECT * FROM inbox_decisions');
  return new Map(rows.map((row) => [row.entry_key, row]));
}

/** Replaces an earlier decision about the same entry. */
export function saveInboxDecision(
  { db }: WorkspaceStore,
  { id, site_uid, kind, severity, occurrence }: DecidedCondition,
  snoozedUntil: string | null,
  now: string,
): InboxDecisionRow {
  // The decision follows from snoozedUntil alone: null stores 'dismissed', a time stores
  // 'snoozed', so the two columns cannot disagree.
  return writeTx(
    db,
    () =>
      get<InboxDecisionRow>(
        db,
        `INSERT OR REPLACE INTO inbox_decisions (entry_key, site_uid, kind, decision, snoozed_until, severity,
         occurrence, decided_at)
       VALUES (:id, :siteUid, :kind, iif(:snoozedUntil IS NULL, 'dismissed', 'snoozed'), :snoozedUntil, :severity,
         :occurrence, :now) RETURNING *`,
        { id, siteUid: site_uid, kind, snoozedUntil, severity, occurrence: occurrence ?? null, now },
      )!,
  );
}

/** Answers whether there was one. */
export function deleteInboxDecision(
  { db }: WorkspaceStore,
  { entry_key, site_uid }: InboxDecisionRow,
): boolean {
  // IS also matches when both sides are null. With = a decision without a site would never be
  // found, and this would answer false.
  return (
    writeTx(db, () =>
      run(db, 'DELETE FROM inbox_decisions WHERE entry_key = :key AND site_uid IS :siteUid', {
        key: entry_key,
        siteUid: site_uid,
      }),
    ) > 0
  );
}
