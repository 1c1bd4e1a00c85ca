import { createHash } from 'node:crypto';
import { all, get, run } from '#engine/storage/query.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import type { AlertDetector, AlertKind } from '#shared/alert-kinds.ts';
import { appLinkTarget } from '#shared/app-links/app-link.ts';
import type { AlertEventRecord, AlertSeverity } from '#shared/daemon-registry/outputs/alerts.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';

/** One condition of one site. When it comes back, it is the same row with its next occurrence. */
export interface AlertRow {
  alert_key: string;
  site_uid: string;
  kind: AlertKind;
  detector: AlertDetector;
  severity: AlertSeverity;
  state: 'open' | 'cleared';
  first_seen_at: string;
  last_seen_at: string;
  opened_at: string;
  cleared_at: string | null;
  occurrence: number;
  evidence_json: string;
  updated_at: string;
}

export interface AlertEventRow {
  id: number;
  site_uid: string;
  alert_key: string;
  kind: AlertKind;
  event: AlertEventRecord['event'];
  severity: AlertSeverity;
  occurrence: number;
  at: string;
  data_json: string;
}

/** The sentence for the owner, beside what it rests on. */
export interface AlertEvidence extends Record<string, unknown> {
  summary: string;
}

/** Beyond this a subject goes into the key as its digest: the key also travels in links, encoded twice over. */
const LONGEST_SUBJECT = 300;

export function alertKey(kind: AlertKind, siteUid: string, subject?: string): string {
  if (subject === undefined) return `${kind}:${siteUid}`;
  const encoded = encodeURIComponent(subject.toWellFormed());
  const part =
    encoded.length <= LONGEST_SUBJECT ? encoded : createHash('sha256').update(subject).digest('hex');
  return `${kind}:${siteUid}:${part}`;
}

/** The key of an alert's entry in the Inbox, under which the owner's decisions on it are stored. */
export function alertInboxKey(key: string): string {
  return `alert:${key}`;
}

/** Where the owner sees what the alert rests on. */
export function alertTarget(alertKey: string, siteUid: string): InboxTarget {
  return appLinkTarget({ kind: 'alert', siteUid, alertKey });
}

export function openAlerts({ db }: WorkspaceStore, siteUid: string): AlertRow[] {
  return all(db, `SELECT * FROM alerts WHERE site_uid = :siteUid AND state = 'open'`, { siteUid });
}

export function getAlert({ db }: WorkspaceStore, key: string): AlertRow | null {
  return get(db, 'SELECT * FROM alerts WHERE alert_key = :key', { key });
}

export function saveAlert({ db }: WorkspaceStore, alert: AlertRow): void {
  const { site_uid: siteUid, ...columns } = alert;
  writeTx(db, () =>
    run(
      db,
      `INSERT INTO alerts (alert_key, site_uid, kind, detector, severity, state, first_seen_at, last_seen_at,
         opened_at, cleared_at, occurrence, evidence_json, updated_at)
       VALUES (:alert_key, :siteUid, :kind, :detector, :severity, :state, :first_seen_at, :last_seen_at,
         :opened_at, :cleared_at, :occurrence, :evidence_json, :updated_at)
       ON CONFLICT (alert_key) DO UPDATE SET
         severity = excluded.severity, state = excluded.state, last_seen_at = excluded.last_seen_at,
         opened_at = excluded.opened_at, cleared_at = excluded.cleared_at, occurrence = excluded.occurrence,
         evidence_json = excluded.evidence_json, updated_at = excluded.updated_at`,
      { ...columns, siteUid },
    ),
  );
}

export function saveAlertEvent(
  { db }: WorkspaceStore,
  { alert_key, site_uid: siteUid, kind, severity, occurrence }: AlertRow,
  event: AlertEventRow['event'],
  at: string,
  data: AlertEvidence,
): void {
  writeTx(db, () =>
    run(
      db,
      `INSERT INTO alert_events (site_uid, alert_key, kind, event, severity, occurrence, at, data_json)
       VALUES (:siteUid, :alert_key, :kind, :event, :severity, :occurrence, :at, :data)`,
      { siteUid, alert_key, kind, event, severity, occurrence, at, data: JSON.stringify(data) },
    ),
  );
}
