import { all, get, run } from '#engine/storage/query.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import type { InboxEntry, TriageSeverity } from '#shared/daemon-registry/outputs/inbox.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { PRIORITIES } from '#shared/inbox/inbox-vocabulary.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';
import type { Condition } from './condition.ts';
import { countOf, isCovered } from './occurrence.ts';

/** What the owner decided about a condition, as it was then. */
export interface DecisionRow {
  entry_key: string;
  site_uid: string | null;
  kind: string;
  decision: 'dismissed' | 'snoozed';
  snoozed_until: string | null;
  severity: TriageSeverity;
  occurrence: string | null;
  decided_at: string;
}

export type Decision = NonNullable<InboxEntry['decision']>;

/** The kinds that count pages. */
const PAGES: readonly TriageKind[] = ['crawl_issue', 'page_changed'];

export function listDecisions({ db }: WorkspaceStore): Map<string, DecisionRow> {
  const rows = all<DecisionRow>(db, 'SELECT * FROM inbox_decisions');
  return new Map(rows.map((row) => [row.entry_key, row]));
}

/** In place of what was decided about it before. */
export function saveDecision(
  { db }: WorkspaceStore,
  { id, site_uid, kind, severity, occurrence }: Condition,
  snoozedUntil: string | null,
  now: string,
): DecisionRow {
  return writeTx(
    db,
    () =>
      get<DecisionRow>(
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
export function forgetDecision({ db }: WorkspaceStore, { entry_key, site_uid }: DecisionRow): boolean {
  return (
    writeTx(db, () =>
      run(db, 'DELETE FROM inbox_decisions WHERE entry_key = :key AND site_uid IS :siteUid', {
        key: entry_key,
        siteUid: site_uid,
      }),
    ) > 0
  );
}

/** What became of a decision: it stands, or it has lapsed and the condition is open again. */
export function decisionOn(condition: Condition, row: DecisionRow | undefined, now: Date): Decision | null {
  // A dismissal never hides that data has stopped.
  if (!row || (row.decision === 'dismissed' && INBOX_KINDS[condition.kind].dataStopped)) return null;
  const count = countOf(row.occurrence);
  return {
    state: row.decision,
    until: row.snoozed_until,
    decidedAt: row.decided_at,
    severityAtDecision: row.severity,
    lapsed: lapseOf(condition, row, now),
    ...(count !== null && PAGES.includes(condition.kind) && { pagesAtDecision: count }),
    ...(count !== null && condition.proposals && { proposalsAtDecision: count }),
  };
}

function lapseOf(
  { severity, occurrence = null }: Condition,
  row: DecisionRow,
  now: Date,
): Decision['lapsed'] {
  // An end that can't be read holds nothing back.
  if (row.decision === 'snoozed' && !(Date.parse(row.snoozed_until!) > now.getTime())) return 'snooze_ended';
  const isWorse = PRIORITIES.indexOf(severity) < PRIORITIES.indexOf(row.severity);
  return isWorse || !isCovered(occurrence, row.occurrence) ? 'worse' : null;
}
