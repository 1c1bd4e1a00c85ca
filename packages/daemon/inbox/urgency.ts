import type { TriageSeverity } from '#shared/daemon-registry/outputs/inbox.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { TRIAGE_KINDS } from '#shared/triage-kinds.ts';
import type { Condition } from './condition.ts';

export const WORST_FIRST: readonly TriageSeverity[] = ['high', 'medium', 'info'];

/** By priority; within one, stopped data comes first and what could be won last. */
export function byUrgency(one: Condition, other: Condition): number {
  const [a, b] = [rankOf(one), rankOf(other)];
  for (const [index, rank] of a.entries()) {
    const otherRank = b[index]!;
    if (rank !== otherRank) return rank < otherRank ? -1 : 1;
  }
  return 0;
}

function rankOf({ id, severity, kind, due_date, site_name }: Condition): (number | string)[] {
  return [
    WORST_FIRST.indexOf(severity),
    kind === 'quick_win' ? 1 : 0,
    INBOX_KINDS[kind].dataStopped ? 0 : 1,
    // Later than any day
    due_date ?? 'none',
    TRIAGE_KINDS.indexOf(kind),
    site_name ?? '',
    id,
  ];
}
