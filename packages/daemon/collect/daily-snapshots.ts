import { all } from '#engine/storage/query.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { getLatestFinishedRun, lastFinishedRunAt } from '#engine/storage/workspace/collection-runs.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { latestMoment } from '#shared/time-of-day.ts';
import type { DueTask } from '../jobs/due-task.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { timeZoneOf } from '../sites/day-of-site.ts';
import { onceOnline } from './once-online.ts';
import { pauseAfter } from './pause-after.ts';
import { SNAPSHOT_RUN } from './snapshot-site.ts';
import { snapshotSites } from './snapshots.ts';

/** In the site's own time zone: before anybody there starts to work. */
const FROM = '06:00';

/** A snapshot of each site every morning, and soon after it was added. */
export const dailySnapshots: DueTask = {
  name: 'daily_snapshots',
  goesOnInDoubt: true,
  isDue: (_lastDone, service) => sitesDue(service).length > 0,
  run: (helpers) =>
    onceOnline(helpers, async () => {
      const { service } = helpers;
      const taken = await snapshotSites(sitesDue(service), helpers, (site) => isDue(service, site));
      return {
        sitesSnapshotted: taken.filter(({ status }) => status !== 'failed').map(({ siteUid }) => siteUid),
        errors: taken.flatMap(({ siteUid, errors }) => errors.map((message) => ({ siteUid, message }))),
      };
    }),
};

/**
 * The one that has waited longest comes first: a computer that is shut down early each day would otherwise never get to
 * the last ones.
 */
function sitesDue(service: ServiceContext): SiteRow[] {
  const { workspace } = service.stores;
  return listSites(workspace)
    .filter((site) => !service.jobs.isBusyWith(site.site_uid) && isDue(service, site))
    .map((site) => ({
      site,
      last: getLatestFinishedRun(workspace, site.site_uid, SNAPSHOT_RUN)?.started_at ?? '',
    }))
    .sort((a, b) => (a.last < b.last ? -1 : a.last > b.last ? 1 : 0))
    .map(({ site }) => site);
}

function isDue({ stores }: Stored, site: SiteRow): boolean {
  // These are looked at once, to win them as clients.
  if (site.cadence_mode === 'prospect_only') return false;
  const latest = getLatestFinishedRun(stores.workspace, site.site_uid, SNAPSHOT_RUN);
  if (!latest) return true;
  const now = new Date();
  const startedAt = new Date(latest.started_at);
  const morning = latestMoment(FROM, timeZoneOf(site), now);
  // A start in the future is that of a clock that has been set right since.
  if (startedAt < morning || startedAt > now) return true;
  if (latest.status !== 'failed') return false;
  // A snapshot that was cut short tells nothing about the site, so it is taken again at once.
  const isCutShort = Boolean(safeJsonObject(latest.summary_json).interrupted_reason);
  if (isCutShort && !mayEndTheService(stores.workspace, site)) return true;
  const lastSuccess = lastFinishedRunAt(stores.workspace, site.site_uid, SNAPSHOT_RUN);
  return now.getTime() - startedAt.getTime() >= pauseAfter(lastSuccess ?? site.created_at);
}

/** Whether the service was killed in the middle of each of a site's last snapshots: something in them may be why. */
function mayEndTheService({ db }: WorkspaceStore, { site_uid: siteUid }: SiteRow): boolean {
  const last = all<{ reason: string | null }>(
    db,
    `SELECT summary_json ->> '$.interrupted_reason' AS reason FROM collection_runs
     WHERE site_uid = :siteUid AND run_kind = :runKind AND status <> 'running'
     ORDER BY started_at DESC, id DESC LIMIT 3`,
    { siteUid, runKind: SNAPSHOT_RUN },
  );
  return last.length === 3 && last.every(({ reason }) => reason === 'daemon_restarted');
}
