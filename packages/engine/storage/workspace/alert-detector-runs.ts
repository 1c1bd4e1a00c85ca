import type { AlertDetector } from '#shared/alert-kinds.ts';
import type { DetectorStatus } from '#shared/daemon-registry/outputs/alerts.ts';
import { run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What a detector last said of a site. */
export interface DetectorRunRow {
  site_uid: string;
  detector: AlertDetector;
  status: 'ran' | 'cannot_run' | 'failed';
  reason: string | null;
  evaluated_at: string | null;
  ran_at: string;
  quiet_json: string;
}

export interface DetectorRun {
  siteUid: string;
  detector: AlertDetector;
  status: DetectorRunRow['status'];
  reason: string | null;
  evaluatedAt: string | null;
  ranAt: string;
  quiet: DetectorStatus['quiet'];
}

/** Replaces the detector's earlier word on the site. */
export function saveDetectorRun({ db }: WorkspaceStore, { quiet, ...columns }: DetectorRun): void {
  writeTx(db, () =>
    run(
      db,
      `INSERT INTO alert_detector_runs (site_uid, detector, status, reason, evaluated_at, ran_at, quiet_json)
       VALUES (:siteUid, :detector, :status, :reason, :evaluatedAt, :ranAt, :quiet)
       ON CONFLICT (site_uid, detector) DO UPDATE SET
         status = excluded.status, reason = excluded.reason, evaluated_at = excluded.evaluated_at,
         ran_at = excluded.ran_at, quiet_json = excluded.quiet_json`,
      { ...columns, quiet: JSON.stringify(quiet) },
    ),
  );
}
