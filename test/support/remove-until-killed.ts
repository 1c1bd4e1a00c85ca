// A service in a process of its own, for a test that kills it at a given step of removing a site.

import { startService } from '#daemon/service.ts';
import { removeSite } from '#daemon/site-removal/remove-site.ts';
import { startRemoval } from '#daemon/site-removal/start-removal.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import { SetClock } from '../world/set-clock.ts';
import { jobTable } from './job-table.ts';
import { memorySecrets } from './memory-secrets.ts';

const [dataDir, now, slug, lastStep, millisecondsInto] = process.argv.slice(2) as string[];

const { context } = await startService({
  dataDir,
  clock: new SetClock(now!),
  secrets: memorySecrets(),
  dueTasks: [],
  log: { info() {}, warn: console.error, error: console.error },
  jobKinds: jobTable({
    site_purge: (payload, helpers) =>
      removeSite(payload, {
        ...helpers,
        progress(progress) {
          helpers.progress(progress);
          const end = () => process.kill(process.pid, 'SIGKILL');
          if (progress.done !== Number(lastStep)) return;
          if (millisecondsInto === '0') end();
          else setTimeout(end, Number(millisecondsInto));
        },
      }),
  }),
});
const site = listSites(context.stores.workspace).find((each) => each.slug === slug);
if (site) {
  startRemoval(context, { siteUid: site.site_uid, confirm: `purge ${slug}`, linksRemovedByOwner: true });
}
