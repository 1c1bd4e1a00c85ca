import type {
  AlertEventRecord,
  AlertSeverity,
  DetectorStatus,
  UptimeCheck,
} from '#shared/daemon-registry/outputs/alerts.ts';
import type { StatusTone } from '../../../../components/pieces/status-badge.tsx';

interface Badge {
  tone: StatusTone;
  label: string;
}

export const EVENT_LABELS: Readonly<Record<AlertEventRecord['event'], string>> = {
  opened: 'Opened',
  worsened: 'Got worse',
  cleared: 'Cleared',
  returned: 'Came back',
  recovered: 'Recovered',
};

export const SEVERITIES: Readonly<Record<AlertSeverity, Badge>> = {
  high: { tone: 'fail', label: 'High' },
  medium: { tone: 'warn', label: 'Medium' },
  low: { tone: 'neutral', label: 'Low' },
  info: { tone: 'neutral', label: 'Low' },
};

const STATUSES: Readonly<Record<DetectorStatus['status'], Badge>> = {
  ran: { tone: 'pass', label: 'Quiet' },
  cannot_run: { tone: 'neutral', label: 'Cannot run' },
  failed: { tone: 'warn', label: 'Failed' },
  never: { tone: 'neutral', label: 'Not run yet' },
};

/** What was found wrong before counts for more than how the latest look went. */
export function detectorBadge({ status, openAlerts }: Pick<DetectorStatus, 'status' | 'openAlerts'>): Badge {
  return openAlerts > 0 ? { tone: 'fail', label: `${openAlerts} open` } : STATUSES[status];
}

/** How the site answered one check: "OK (200)", "HTTP 503", "dns failure" */
export function checkText({ outcome, httpStatus }: Pick<UptimeCheck, 'outcome' | 'httpStatus'>): string {
  if (outcome === 'ok') return httpStatus === null ? 'OK' : `OK (${httpStatus})`;
  if (outcome === 'http_status') return httpStatus === null ? 'Error status' : `HTTP ${httpStatus}`;
  return outcome.replaceAll('_', ' ');
}
