import { getSite, listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { DueRunResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import type { DueTask } from '../jobs/due-task.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { isKeyringClosed } from '../secrets/keyring-refusal.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import type { Collector } from './collector.ts';
import { eachSite } from './each-site.ts';
import { onceOnline } from './once-online.ts';
import { pauseAfter } from './pause-after.ts';
import { sourceResult } from './source-result.ts';
import { type FreeSource, SOURCES } from './sources.ts';

type Done = Pick<DueRunResult, 'sitesSnapshotted' | 'errors'>;

/**
 * Brings each site's daily figures up to date between its snapshots. What isn't there yet, or could not be had, is
 * asked for once an hour at first, and less often the longer nothing comes.
 */
export const collectFigures: DueTask = {
  name: 'collect_figures',
  goesOnInDoubt: true,
  isDue: (_lastDone, service) => sitesDue(service).length > 0,
  run: (helpers) =>
    onceOnline(helpers, async () => {
      const done: Done = { sitesSnapshotted: [], errors: [] };
      await eachSite(sitesDue(helpers.service), 'left_out', helpers, (siteUid) =>
        collectSite(siteUid, helpers, done),
      );
      return done;
    }),
};

async function collectSite(siteUid: string, { service, signal, safePoint }: JobHelpers, done: Done) {
  const site = getSite(service.stores.workspace, siteUid);
  if (!site) return;
  let hasNews = false;
  for (const { collector } of sourcesDue(service, site)) {
    const { got, missing } = await collector.collect(site, { service, signal, safePoint, runId: null });
    hasNews ||= got !== null;
    done.errors.push(...missing.map(({ text }) => ({ siteUid, message: `${site.name}: ${text}` })));
  }
  if (hasNews) done.sitesSnapshotted.push(siteUid);
}

function sitesDue(service: ServiceContext): string[] {
  return listSites(service.stores.workspace)
    .filter((site) => !service.jobs.isBusyWith(site.site_uid) && sourcesDue(service, site).length > 0)
    .map((site) => site.site_uid);
}

function sourcesDue(service: ServiceContext, site: SiteRow): FreeSource[] {
  return SOURCES.filter(
    ({ collector, isDue }) => isDue?.(service, site) && !wasJustAsked(service, site, collector),
  );
}

function wasJustAsked({ stores }: Stored, site: SiteRow, collector: Collector): boolean {
  const last = sourceResult({ stores }, site, collector);
  // With neither, there was nothing that it could be asked for then.
  if (!last || (last.got === null && last.missing.length === 0)) return false;
  // Nobody outside was asked, and after a login the keyring is soon open.
  if (isKeyringClosed(last.problem)) return false;
  // A time in the future is that of a clock that has been set right since.
  const since = Math.abs(Date.now() - Date.parse(last.at));
  const limitEnds = last.resumeAfter ? Date.parse(last.resumeAfter) - Date.parse(last.at) : 0;
  return since < Math.max(limitEnds, pauseAfter(last.quietSince ?? last.at));
}
