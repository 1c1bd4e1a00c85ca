/*
 * Puts alerts, detectors and reachability checks into words and tones for the components of the
 * alert section. The functions are pure. Tone and badge come in pairs that branch on the same
 * conditions, so a change to one of a pair usually needs the same change in the other.
 */
import type {
  AlertEventRecord,
  AlertSeverity,
  DetectorStatus,
} from '#shared/daemon-registry/outputs/alerts.ts';
import type { StatusTone } from '../../../../components/pieces/status-badge.tsx';

export const EVENT_LABELS: Readonly<Record<AlertEventRecord['event'], string>> = {
  opened: 'Opened',
  worsened: 'Got worse',
  cleared: 'Cleared',
  returned: 'Came back',
  recovered: 'Recovered',
};

export function severityTone(severity: AlertSeverity): StatusTone {
  return severity === 'high' ? 'fail' : severity === 'medium' ? 'warn' : 'neutral';
}

/** What matters least needs no word of its own. */
export function severityBadge(severity: AlertSeverity): string {
  return severity === 'high' ? 'High' : severity === 'medium' ? 'Medium' : 'Low';
}

type Detector = Pick<DetectorStatus, 'status' | 'openAlerts'>;

/**
 * Used only when a detector has no open alerts. A run that failed is a "warn" here, which leaves
 * "fail" to open alerts.
 */
const STATUSES: Readonly<Record<DetectorStatus['status'], { tone: StatusTone; label: string }>> = {
  ran: { tone: 'pass', label: 'Quiet' },
  cannot_run: { tone: 'neutral', label: 'Cannot run' },
  failed: { tone: 'warn', label: 'Failed' },
  never: { tone: 'neutral', label: 'Not run yet' },
};

/** What was found wrong before counts for more than how the latest look went. */
export function detectorTone({ status, openAlerts }: Detector): StatusTone {
  return openAlerts > 0 ? 'fail' : STATUSES[status].tone;
}

export function detectorBadge({ status, openAlerts }: Detector): string {
  return openAlerts > 0 ? `${openAlerts} open` : STATUSES[status].label;
}

/** Stands for all checks of a site without an open alert. */
export function quietSummary(detectors: readonly Pick<DetectorStatus, 'status'>[]): string {
  // Counts the detectors in one status; the list is walked once per status.
  const count = (status: DetectorStatus['status']) =>
    detectors.filter((each) => each.status === status).length;
  // A count of zero becomes an empty array, which flatMap drops. Two that ran and one that failed
  // give "Checks: 2 quiet, 1 failed." With no detectors the whole sentence is left out.
  const parts = [
    [count('ran'), 'quiet'],
    [count('failed'), 'failed'],
    [count('cannot_run'), 'cannot run'],
    [count('never'), 'not run yet'],
  ].flatMap(([number, word]) => (number ? `${number} ${word}` : []));
  const checks = parts.length > 0 ? ` Checks: ${parts.join(', ')}.` : '';
  return `No open alerts for this site.${checks}`;
}

/** How the site answered one check: "OK (200)", "HTTP 503", "dns failure" */
export function checkText(outcome: string, httpStatus: number | null): string {
  // The status code is added only when there is one. An outcome other than these two is shown as
  // its own name with spaces, so "too_many_redirects" needs no entry here.
  if (outcome === 'ok') return httpStatus === null ? 'OK' : `OK (${httpStatus})`;
  if (outcome === 'http_status') return httpStatus === null ? 'Error status' : `HTTP ${httpStatus}`;
  return outcome.replaceAll('_', ' ');
}
