import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { get } from '#engine/storage/query.ts';
import { correctTimesAhead } from '#engine/storage/workspace/correct-times-ahead.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { readSetting, saveSetting } from '../settings/workspace-settings.ts';

/** A clock is put right by seconds all the time. */
const SOON_MS = 5 * MINUTE_MS;

/**
 * What was stored while the clock was ahead would count as the latest until that time comes: a site would stay down for
 * as long, and be collected in every pass. What Google refuses would be asked for again as often, as if somebody had
 * just signed in.
 */
export const clockSetBack: DueTask = {
  name: 'clock_set_back',
  isDue(_lastDone, { stores: { workspace, control } }) {
    const soon = isoUtcNow(new Date(Date.now() + SOON_MS));
    const check = get(workspace.db, 'SELECT 1 FROM site_checks WHERE checked_at > :soon LIMIT 1', { soon });
    return check !== null || connectedAt(control) > soon;
  },
  async run({ service: { stores } }) {
    const now = isoUtcNow();
    correctTimesAhead(stores.workspace, now);
    if (connectedAt(stores.control) > now) saveSetting(stores.control, 'google.connected_at', now);
    return {};
  },
};

function connectedAt(control: ControlStore): string {
  return readSetting(control, 'google.connected_at') ?? '';
}
