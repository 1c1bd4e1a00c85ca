import { get } from '#engine/storage/query.ts';
import { correctTimesAhead } from '#engine/storage/workspace/correct-times-ahead.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../jobs/due-task.ts';

/** A clock is put right by seconds all the time. */
const SOON_MS = 5 * MINUTE_MS;

/**
 * What was stored while the clock was ahead would count as the latest until that time comes: a site would stay down for
 * as long, and be collected in every pass.
 */
export const clockSetBack: DueTask = {
  name: 'clock_set_back',
  isDue: (_lastDone, { stores }) =>
    get(stores.workspace.db, 'SELECT 1 FROM site_checks WHERE checked_at > :soon LIMIT 1', {
      soon: isoUtcNow(new Date(Date.now() + SOON_MS)),
    }) !== null,
  async run({ service: { stores } }) {
    correctTimesAhead(stores.workspace, isoUtcNow());
    return {};
  },
};
