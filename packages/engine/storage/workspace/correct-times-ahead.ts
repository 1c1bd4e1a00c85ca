import type { DatabaseSync } from 'node:sqlite';
import { all, get, run } from '../query.ts';
import { safeJsonObject } from '../safe-json-object.ts';
import { writeTx } from '../write-tx.ts';
import type { MetricObservationRow } from './metric-observations.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What has a time that others are compared with, beside the checks themselves. */
const TIMES = {
  site_fetches: ['fetched_at'],
  site_certificates: ['first_seen_at', 'last_seen_at'],
  page_content_hashes: ['observed_at'],
  collection_runs: ['started_at', 'finished_at'],
  alert_detector_runs: ['evaluated_at', 'ran_at'],
  alerts: ['first_seen_at', 'last_seen_at', 'opened_at', 'cleared_at', 'updated_at'],
  alert_events: ['at'],
  alert_deliveries: ['at'],
  inbox_decisions: ['decided_at'],
};

/** Whether anything was stored with a time that is later than the given one, as by a clock that was ahead. */
export function hasTimesAhead({ db }: WorkspaceStore, soon: string): boolean {
  const found = get<{ found: number }>(
    db,
    `SELECT EXISTS (SELECT 1 FROM site_checks WHERE checked_at > :soon)
       OR EXISTS (SELECT 1 FROM collection_runs WHERE started_at > :soon)
       OR EXISTS (SELECT 1 FROM alerts WHERE last_seen_at > :soon)
       OR EXISTS (SELECT 1 FROM inbox_decisions WHERE decided_at > :soon) AS found`,
    { soon },
  );
  return found!.found === 1;
}

/**
 * Takes back what was stored with times that are still to come, by a clock that is known to be right. Checks go, and so
 * does what the owner put aside until a time of the other clock. Everything else happened now.
 */
export function correctTimesAhead(
  { db }: WorkspaceStore,
  now: string,
  todayOf: (siteUid: string) => string,
): void {
  writeTx(db, () => {
    run(db, 'DELETE FROM site_checks WHERE checked_at > :now', { now });
    run(db, 'DELETE FROM network_probes WHERE checked_at > :now', { now });
    run(db, `DELETE FROM inbox_decisions WHERE decided_at > :now AND decision = 'snoozed'`, { now });
    redateFigures(db, now, todayOf);
    for (const [table, columns] of Object.entries(TIMES)) {
      for (const column of columns) {
        // One of several visits to a page is enough.
        run(db, `UPDATE OR REPLACE ${table} SET ${column} = :now WHERE ${column} > :now`, { now });
      }
    }
  });
}

/** The latest first, since it stays where several become figures of one day. */
function redateFigures(db: DatabaseSync, now: string, todayOf: (siteUid: string) => string): void {
  const figures = all<MetricObservationRow>(
    db,
    // Nowhere on earth is it the day after tomorrow.
    `SELECT * FROM metric_observations
     WHERE observed_date > date(:now, '+1 day')
       OR (observed_date >= date(:now, '-1 day') AND provenance_json ->> 'at' > :now)
     ORDER BY observed_date DESC, id DESC`,
    { now },
  );
  for (const { id, site_uid: siteUid, provenance_json } of figures) {
    const provenance = Object.entries(safeJsonObject(provenance_json)).map(([name, value]) => [
      name,
      isInstant(value) && value > now ? now : value,
    ]);
    const moved = run(
      db,
      `UPDATE OR IGNORE metric_observations SET observed_date = :today, provenance_json = :provenance
       WHERE id = :id`,
      { id, today: todayOf(siteUid), provenance: JSON.stringify(Object.fromEntries(provenance)) },
    );
    // That day has the same figure already.
    if (moved === 0) run(db, 'DELETE FROM metric_observations WHERE id = :id', { id });
  }
}

function isInstant(value: unknown): value is string {
  return typeof value === 'string' && /^\d{4}-\d\d-\d\dT/.test(value);
}
