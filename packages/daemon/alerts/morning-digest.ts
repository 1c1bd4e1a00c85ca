import { queueDelivery } from '#engine/storage/workspace/alert-deliveries.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { latestMoment } from '#shared/time-of-day.ts';
import type { DueTask } from '../jobs/due-task.ts';
import type { Stored } from '../service-context.ts';
import { digestBefore } from './alert-digest.ts';
import { alertSettings } from './alert-settings.ts';

/** The digest at the time that the owner chose. The next round of checks sends it. */
export const morningDigest: DueTask = {
  name: 'alert_digest',
  goesOnInDoubt: true,
  isDue(lastDone, { stores }) {
    const { digest, timeZone } = alertSettings(stores.control);
    const now = new Date();
    return !lastDone || lastDone < latestMoment(digest.time, timeZone, now) || lastDone > now;
  },
  start: queueDigest,
};

function queueDigest({ stores }: Stored): void {
  const { control, workspace } = stores;
  const { digest, desktop, webhook } = alertSettings(control);
  const at = isoUtcNow();
  // One that says nothing would only teach the owner not to look.
  if (!digest.enabled || digestBefore({ stores }, at).empty) return;
  joinWrites(workspace.db, () => {
    if (desktop.enabled) queueDelivery(workspace, { channel: 'desktop', purpose: 'digest', at });
    if (webhook.enabled) queueDelivery(workspace, { channel: 'webhook', purpose: 'digest', at });
  });
}
