import type { AlertDetector, AlertKind } from '#shared/alert-kinds.ts';
import type { AlertSeverity } from '#shared/daemon-registry/outputs/alerts.ts';
import { all, get, run } from '../query.ts';
import { safeJsonObject } from '../safe-json-object.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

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

export function openAlerts({ db }: WorkspaceStore, siteUid: string): AlertRow[] {
  return all(db, `SELECT * FROM alerts WHERE site_uid = :siteUid AND state = 'open'`, { siteUid });
}

/** The addresses at which a site's pages are gone, by the open alerts on them. */
export function deadAddresses(workspace: WorkspaceStore, siteUid: string): string[] {
  return openAlerts(workspace, siteUid)
    .filter(({ kind }) => kind === 'dead_url')
    .map(({ evidence_json }) => String(safeJsonObject(evidence_json).url));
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
