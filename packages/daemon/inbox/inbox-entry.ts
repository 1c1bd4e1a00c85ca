import { createHash } from 'node:crypto';
import { dayIn } from '#shared/calendar-day.ts';
import type { InboxEntry, TriageItem } from '#shared/daemon-registry/outputs/inbox.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';
import type { InboxItem } from './read-inbox.ts';

/** What the window does itself, instead of opening a place. */
const COMMANDS: { readonly [Kind in TriageKind]?: InboxEntry['action']['command'] } = {
  pending_receipts: 'collect_pending',
  work_order_question: 'answer_question',
};

export function triageItem({ condition }: InboxItem): TriageItem {
  const {
    target: _target,
    isToldElsewhere: _isToldElsewhere,
    clicksToGain: _clicksToGain,
    ...item
  } = condition;
  return { ...item, due_date: dayOf(item.due_date) };
}

export function inboxEntry(item: InboxItem): InboxEntry {
  const { condition, decision } = item;
  const { label, meaning, actionLabel, dataStopped } = INBOX_KINDS[condition.kind];
  return {
    ...triageItem(item),
    key: condition.id,
    ref: refOf(condition.id),
    label,
    meaning,
    action: {
      label: actionLabel,
      target: condition.target,
      command: COMMANDS[condition.kind] ?? null,
    },
    dataStopped,
    canDismiss: !dataStopped,
    decision,
  };
}

/** Short enough to type. Two keys may share one. */
export function refOf(key: string): string {
  return createHash('sha256').update(key).digest('hex').slice(0, 8);
}

/** Records that end on a day are stored with its midnight in UTC. Those that people date may hold any text. */
function dayOf(due: string | null): string | null {
  if (due === null || Number.isNaN(Date.parse(due))) return null;
  if (due.length === 10 || due.endsWith('T00:00:00Z')) return due.slice(0, 10);
  return dayIn(workspaceTimeZone(), new Date(due));
}
