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
  for (const rankOf of RANKS) {
    const [rank, otherRank] = [rankOf(one), rankOf(other)];
    if (rank !== otherRank) return rank < otherRank ? -1 : 1;
  }
  return 0;
}

/** Most pairs differ in one of the first. */
const RANKS: readonly ((condition: Condition) => number | string)[] = [
  ({ severity }) => PRIORITIES.indexOf(severity),
  ({ kind }) => (kind === 'quick_win' ? 1 : 0),
  ({ kind }) => (LOSING_VISITORS.includes(kind) ? 0 : 1),
  ({ kind }) => (INBOX_KINDS[kind].dataStopped ? 0 : 1),
  // Sorts after every day
  ({ due_date }) => due_date ?? 'none',
  ({ kind }) => TRIAGE_KINDS.indexOf(kind),
  ({ clicksToGain = 0 }) => -clicksToGain,
  ({ site_name }) => site_name ?? '',
  ({ id }) => id,
];
