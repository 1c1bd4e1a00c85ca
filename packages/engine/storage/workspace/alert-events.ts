import type { AlertKind } from '#shared/alert-kinds.ts';
import type { AlertEventRecord, AlertSeverity } from '#shared/daemon-registry/outputs/alerts.ts';
import { run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { AlertRow } from './alerts.ts';
import type { WorkspaceStore } from './workspace-store.ts';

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
