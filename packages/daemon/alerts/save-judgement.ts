import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { queueDelivery } from '#engine/storage/workspace/alert-deliveries.ts';
import { saveDetectorRun } from '#engine/storage/workspace/alert-detector-runs.ts';
import { saveAlertEvent } from '#engine/storage/workspace/alert-events.ts';
import { type AlertRow, getAlert, saveAlert } from '#engine/storage/workspace/alerts.ts';
import { saveAsBaseline } from '#engine/storage/workspace/site-fetches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { AlertSeverity } from '#shared/daemon-registry/outputs/alerts.ts';
import { plainDuration } from '#shared/plain-age.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Stored } from '../service-context.ts';
import { alertKey } from './alert-key.ts';
import { alertSettings } from './alert-settings.ts';
import { type AlertCondition, type Detector, type Judgement, storedQuiet } from './detectors/judgement.ts';

export const WORST_FIRST: readonly AlertSeverity[] = ['high', 'medium', 'low', 'info'];

/**
 * Stores what a detector said of a site: alerts that open, come back, get worse and end, each with its event, and whom
 * to tell of them. All of it is kept together, so that a crash loses no notice and sends none twice.
 */
export function saveJudgement(
  { stores }: Stored,
  site: SiteRow,
  { name }: Detector,
  judgement: Judgement,
  open: readonly AlertRow[],
): void {
  const { workspace } = stores;
  const now = isoUtcNow();
  joinWrites(workspace.db, () => {
    const held = new Set(judgement.undecided);
    for (const condition of judgement.conditions) {
      const key = alertKey(condition.kind, site.site_uid, condition.subject);
      held.add(key);
      saveCondition({ stores }, getAlert(workspace, key), key, site, name, condition, now);
    }
    for (const alert of open) if (!held.has(alert.alert_key)) clear(workspace, alert, now);
    for (const fetchId of judgement.baselines ?? []) saveAsBaseline(workspace, site.site_uid, fetchId);
    const { cannotRun: reason = null, evaluatedAt, quiet = [] } = judgement;
    saveDetectorRun(workspace, {
      siteUid: site.site_uid,
      detector: name,
      status: reason === null ? 'ran' : 'cannot_run',
      reason,
      evaluatedAt,
      ranAt: now,
      quiet: quiet.map(storedQuiet),
    });
  });
}

/** Its alerts stay as they are until it can judge again. */
export function saveFailure(
  { stores }: Stored,
  site: SiteRow,
  { name: detector }: Detector,
  reason: string,
): void {
  saveDetectorRun(stores.workspace, {
    siteUid: site.site_uid,
    detector,
    status: 'failed',
    reason,
    evaluatedAt: null,
    ranAt: isoUtcNow(),
    quiet: [],
  });
}

function saveCondition(
  { stores }: Stored,
  before: AlertRow | null,
  key: string,
  { site_uid }: SiteRow,
  detector: Detector['name'],
  { kind, severity, headline, summary, evidence }: AlertCondition,
  now: string,
): void {
  const { workspace } = stores;
  const data = { headline, summary, ...evidence };
  const alert: AlertRow = {
    alert_key: key,
    site_uid,
    kind,
    detector,
    severity,
    state: 'open',
    first_seen_at: before?.first_seen_at ?? now,
    last_seen_at: now,
    opened_at: before?.state === 'open' ? before.opened_at : now,
    cleared_at: null,
    occurrence: before ? before.occurrence + (before.state === 'open' ? 0 : 1) : 1,
    evidence_json: JSON.stringify(data),
    updated_at: now,
  };
  saveAlert(workspace, alert);
  if (before?.state !== 'open') {
    saveAlertEvent(workspace, alert, before ? 'returned' : 'opened', now, data);
  } else if (WORST_FIRST.indexOf(severity) < WORST_FIRST.indexOf(before.severity)) {
    saveAlertEvent(workspace, alert, 'worsened', now, data);
  } else return;
  queueAlert({ stores }, alert);
}

function clear(workspace: WorkspaceStore, alert: AlertRow, now: string): void {
  saveAlert(workspace, { ...alert, state: 'cleared', cleared_at: now, updated_at: now });
  const { since } = safeJsonObject(alert.evidence_json);
  const began = typeof since === 'string' ? since : alert.opened_at;
  const lastedMs = Date.parse(now) - Date.parse(began);
  const lasted = plainDuration(lastedMs) ?? 'less than a minute';
  const data = { since: began, until: now, durationMs: lastedMs };
  if (alert.kind === 'site_down') {
    const summary = `The site answers again. It was down for ${lasted}.`;
    saveAlertEvent(workspace, alert, 'recovered', now, { summary, ...data });
  } else {
    saveAlertEvent(workspace, alert, 'cleared', now, { summary: `It lasted ${lasted}.`, ...data });
  }
}

/** Puts down whom to tell of a new alert. Only what is urgent interrupts the owner. */
function queueAlert({ stores }: Stored, alert: AlertRow): void {
  const { kinds, desktop, webhook } = alertSettings(stores.control);
  if (!kinds[alert.kind]) return;
  const delivery = { ...alert, purpose: 'alert', at: isoUtcNow() } as const;
  if (desktop.enabled && alert.severity === 'high') {
    queueDelivery(stores.workspace, { ...delivery, channel: 'desktop' });
  }
  if (webhook.enabled) queueDelivery(stores.workspace, { ...delivery, channel: 'webhook' });
}
