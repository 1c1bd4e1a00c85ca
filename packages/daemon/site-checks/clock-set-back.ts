import { get, run } from '#engine/storage/query.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../jobs/due-task.ts';

/** A clock is put right by seconds all the time. */
const SOON_MS = 5 * 60_000;

/** What has a time that others are compared with, beside the checks themselves. */
const TIMES = {
  site_fetches: ['fetched_at'],
  collection_runs: ['started_at', 'finished_at'],
  alerts: ['first_seen_at', 'last_seen_at', 'opened_at', 'cleared_at', 'updated_at'],
  alert_events: ['at'],
  alert_deliveries: ['at'],
};

/**
 * What was stored while the clock was ahead would count as the latest until that time comes: a site would stay down for
 * as long, and be collected in every pass.
 */
export const clockSetBack: DueTask = {
  name: 'clock_set_back',
  isDue: (_lastDone, { stores, clock }) =>
    get(stores.workspace.db, 'SELECT 1 FROM site_checks WHERE checked_at > :soon LIMIT 1', {
      soon: isoUtcNow(new Date(clock.now().getTime() + SOON_MS)),
    }) !== null,
  async run({ service: { stores, clock } }) {
    const { db } = stores.workspace;
    const now = isoUtcNow(clock.now());
    writeTx(db, () => {
      run(db, 'DELETE FROM site_checks WHERE checked_at > :now', { now });
      run(db, 'DELETE FROM network_probes WHERE checked_at > :now', { now });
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
    return {};
  },
};
