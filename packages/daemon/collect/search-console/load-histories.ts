import { isPaused } from '#engine/storage/control/jobs.ts';
import { get } from '#engine/storage/query.ts';
import { listSources } from '#engine/storage/warehouse/sources.ts';
import { getSite, listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { DAY_MS } from '#shared/durations.ts';
import type { DueTask } from '../../jobs/due-task.ts';
import { listUnfinishedJobs, type UnfinishedJob } from '../../jobs/unfinished-jobs.ts';
import { isKeyringClosed } from '../../secrets/keyring-refusal.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';
import { sourceResult } from '../source-result.ts';
import { MONTHS_KEPT } from './missing-days.ts';
import { searchConsole } from './search-console.ts';

/** Google forgets a month each month, so all that it keeps of a site is loaded soon, one site after the other. */
export const loadHistories: DueTask = {
  name: 'load_histories',
  isDue: (_lastDone, service) => nextSite(service) !== undefined,
  async run({ service }) {
    const siteUid = nextSite(service)?.site_uid;
    if (siteUid) {
      const payload = { siteUid, months: MONTHS_KEPT };
      service.jobs.start('gsc_backfill', { payload, actor: 'scheduler', siteUid });
    }
    return {};
  },
};

function nextSite({ stores, jobs }: ServiceContext): SiteRow | undefined {
  if (listUnfinishedJobs(stores.control).some((job) => isInTheWay({ stores }, job))) return undefined;
  return listSites(stores.workspace).find(
    (site) =>
      !jobs.isBusyWith(site.site_uid) &&
      isToLoad({ stores }, site) &&
      !sourceResult({ stores }, site, searchConsole)?.problem,
  );
}

/** Whether a load is under way, or waits for what the next one would wait for too. */
function isInTheWay({ stores }: Stored, job: UnfinishedJob): boolean {
  const { kind, state, error_code: problem, site_uid: siteUid, created_at: begunAt } = job;
  // What Google still refuses after a day may be refused alone.
  const isNew = Date.now() - Date.parse(begunAt) < DAY_MS;
  const goesOn =
    (isNew && (['queued', 'running'].includes(state) || isPaused(job))) ||
    problem === 'unauthorized' ||
    isKeyringClosed(problem ?? undefined);
  const site = kind === 'gsc_backfill' && goesOn && getSite(stores.workspace, siteUid!);
  // Google may show nothing of a new property for days, which is no reason for others to wait.
  return Boolean(site && hasFinalDay({ stores }, site));
}

/** What was cancelled or has failed is left to the owner, for as long as jobs are remembered. */
function isToLoad({ stores }: Stored, site: SiteRow): boolean {
  const [source, before] = listSources(stores.gsc, site.site_uid);
  if (!source || source.backfill_completed_at !== null || !hasFinalDay({ stores }, site)) return false;
  const wasTried = get(
    stores.control.db,
    `SELECT 1 FROM jobs
     WHERE kind = 'gsc_backfill' AND site_uid = :siteUid AND params_json ->> 'months' = :months
       AND finished_at >= :linkedAt`,
    // A property may be linked again, and is the site's since another one was left for it.
    { siteUid: site.site_uid, months: MONTHS_KEPT, linkedAt: before?.retired_at ?? source.created_at },
  );
  return !wasTried;
}

function hasFinalDay({ stores }: Stored, site: SiteRow): boolean {
  return Boolean(searchPropertyOf(stores.gsc, site)?.dataThrough);
}
