import type { BridgeResult } from '#bridge/bridge-types.ts';
import { DAEMON_METHOD_FLAGS, isDaemonMethod } from '#shared/daemon-registry/daemon-methods.ts';
import { parseJson } from '#shared/parse-json.ts';
import type { StatusTone } from '../../components/pieces/status-badge.tsx';

export type ActivityEvent = BridgeResult<'activity.list'>['events'][number];

/** Tell of a write in names that the service's methods don't have. */
const WRITE_HINTS = [
  'create',
  'submit',
  'claim',
  'save',
  'update',
  'delete',
  'run',
  'publish',
  'audit',
  'approve',
  'reject',
  'import',
  'reseal',
  'compact',
  'restore',
  'export',
  'install',
  'manage',
  'promote',
];

/** Agents call tools; what they logged then names the method behind the tool. */
export function isWriteAction({
  toolOrAction,
  payloadJson,
}: Pick<ActivityEvent, 'toolOrAction' | 'payloadJson'>): boolean {
  const { method } = (parseJson(payloadJson) ?? {}) as { method?: unknown };
  const known = [toolOrAction, String(method)].find(isDaemonMethod);
  if (known) return !DAEMON_METHOD_FLAGS[known].readOnly;
  const name = toolOrAction.toLowerCase();
  return WRITE_HINTS.some((hint) => name.includes(hint));
}

const STATUSES: Readonly<Record<ActivityEvent['status'], { label: string; tone: StatusTone }>> = {
  ok: { label: 'OK', tone: 'pass' },
  approved: { label: 'Approved', tone: 'pass' },
  pending_approval: { label: 'Old approval request', tone: 'neutral' },
  rejected: { label: 'Rejected', tone: 'fail' },
  error: { label: 'Error', tone: 'fail' },
};

export function statusMeta(status: ActivityEvent['status']) {
  return STATUSES[status];
}

/** For reading. What isn't JSON stays as it is. */
export function prettyJson(text: string): string {
  const value = parseJson(text);
  return value === undefined ? text : JSON.stringify(value, null, 2);
}
