import type { InboxDecisionRow } from '#engine/storage/workspace/inbox-decisions.ts';
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { PRIORITIES } from '#shared/inbox/inbox-vocabulary.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';
import type { Condition } from './condition.ts';
import { countOf, isCovered } from './occurrence.ts';

export type Decision = NonNullable<InboxEntry['decision']>;

/** The kinds of which an entry stands for several pages. */
const PAGES: readonly TriageKind[] = ['crawl_issue', 'page_changed'];

/** What became of a decision: it stands, or it has lapsed and the condition is open again. */
export function decisionOn(
  condition: Condition,
  row: InboxDecisionRow | undefined,
  now: Date,
): Decision | null {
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
  row: InboxDecisionRow,
  now: Date,
): Decision['lapsed'] {
  // An end that can't be read holds nothing back.
  if (row.decision === 'snoozed' && !(Date.parse(row.snoozed_until!) > now.getTime())) return 'snooze_ended';
  const isWorse = PRIORITIES.indexOf(severity) < PRIORITIES.indexOf(row.severity);
  return isWorse || !isCovered(occurrence, row.occurrence) ? 'worse' : null;
}
