import { run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What has a time that others are compared with, beside the checks themselves. */
const TIMES = {
  site_fetches: ['fetched_at'],
  collection_runs: ['started_at', 'finished_at'],
  alerts: ['first_seen_at', 'last_seen_at', 'opened_at', 'cleared_at', 'updated_at'],
  alert_events: ['at'],
  alert_deliveries: ['at'],
};

/**
 * Takes back what was stored with times that are still to come. Checks go, and so does what the owner put aside: it
 * would stay away until that time. Everything else happened now.
 */
export function correctTimesAhead({ db }: WorkspaceStore, now: string): void {
  writeTx(db, () => {
    run(db, 'DELETE FROM site_checks WHERE checked_at > :now', { now });
    run(db, 'DELETE FROM network_probes WHERE checked_at > :now', { now });
    run(db, 'DELETE FROM inbox_decisions WHERE decided_at > :now', { now });
    run(
      db,
      `DELETE FROM metric_observations WHERE observed_date >= substr(:now, 1, 10) AND provenance_json ->> 'at' > :now`,
      { now },
    );
    for (const [table, columns] of Object.entries(TIMES)) {
      for (const column of columns) {
        run(db, `UPDATE ${table} SET ${column} = :now WHERE ${column} > :now`, { now });
      }
    }
  });
}
