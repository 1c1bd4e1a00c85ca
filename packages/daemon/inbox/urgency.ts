import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { PRIORITIES } from '#shared/inbox/inbox-vocabulary.ts';
import { TRIAGE_KINDS, type TriageKind } from '#shared/triage-kinds.ts';
import type { Condition } from '../conditions/condition.ts';

/** What costs a site visitors by the hour. */
const LOSING_VISITORS: readonly TriageKind[] = [
  'site_down',
  'site_unreachable',
  'certificate_expired',
  'robots_disallow_all',
  'traffic_drop',
];

/** The highest priority first; within one, lost visitors, then stopped data, and what could be won last. */
export function byUrgency(one: Condition, other: Condition): number {
  const [a, b] = [rankOf(one), rankOf(other)];
  for (const [index, rank] of a.entries()) {
    const otherRank = b[index]!;
    if (rank !== otherRank) return rank < otherRank ? -1 : 1;
  }
  return 0;
}

function rankOf({
  id,
  severity,
  kind,
  due_date,
  clicksToGain = 0,
  site_name,
}: Condition): (number | string)[] {
  return [
    PRIORITIES.indexOf(severity),
    kind === 'quick_win' ? 1 : 0,
    LOSING_VISITORS.includes(kind) ? 0 : 1,
    INBOX_KINDS[kind].dataStopped ? 0 : 1,
    // Sorts after every day
    due_date ?? 'none',
    TRIAGE_KINDS.indexOf(kind),
    -clicksToGain,
    site_name ?? '',
    id,
  ];
}
