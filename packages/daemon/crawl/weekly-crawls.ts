import { get } from '#engine/storage/query.ts';
import type { CollectionRunRow } from '#engine/storage/workspace/collection-runs.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isWithin, timeOfDay } from '#shared/time-of-day.ts';
import { onceOnline } from '../collect/once-online.ts';
import type { DueTask } from '../jobs/due-task.ts';
import type { ServiceContext } from '../service-context.ts';
import { timeZoneOf } from '../sites/day-of-site.ts';
import { isOfPresentAddress } from '../sites/present-address.ts';
import { CRAWL_RUN, MOST_PAGES } from './crawl-site.ts';

/** Half a day short of a week, so that it stays a matter of the same night. */
const AGAIN_MS = 6.5 * DAY_MS;
const AFTER_FAILURE_MS = 0.5 * DAY_MS;
/** Some computers are never on at night. */
const LONGEST_WAIT_MS = 1.5 * DAY_MS;
/** Where the site is, when hardly anybody visits it. */
const QUIET = ['01:00', '05:00'] as const;

/** Every page of each site once a week, one site after another. */
export const weeklyCrawls: DueTask = {
  name: 'weekly_crawls',
  goesOnInDoubt: true,
  isDue: (_lastDone, service) => siteDue(service) !== undefined,
  run: (helpers) =>
    onceOnline(helpers, async () => {
      const { service } = helpers;
      const siteUid = siteDue(service)?.site_uid;
      if (siteUid) {
        // Nobody waits for it: it can take most of an hour.
        service.jobs.start('crawl', {
          payload: { siteUid, maxPages: MOST_PAGES },
          actor: 'scheduler',
          siteUid,
        });
      }
      return {};
    }),
};

/** The one that has waited longest, since all sites of a large agency can take more than a week. */
function siteDue({ stores: { workspace }, jobs }: ServiceContext): SiteRow | undefined {
  if (jobs.active().some(({ kind }) => kind === 'crawl')) return undefined;
  const now = new Date();
  const [first] = listSites(workspace)
    // Prospects are looked at once, to win them as clients.
    .filter(({ cadence_mode: cadence }) => cadence !== 'prospect_only')
    .map((site) => ({ site, overdueMs: overdueMs(workspace, site, now) }))
    .filter(({ overdueMs }) => overdueMs >= 0)
    .sort((a, b) => b.overdueMs - a.overdueMs);
  return first?.site;
}

/** Below zero for a site that isn't due yet. */
function overdueMs(workspace: WorkspaceStore, site: SiteRow, now: Date): number {
  const last = latestThoroughCrawl(workspace, site);
  const latest = last && isOfPresentAddress(last, site) ? last : null;
  // After a new address, a site waits as a new one does.
  const from = latest?.started_at ?? (last ? site.updated_at : site.created_at);
  // A time in the future is that of a clock that has been set right since.
  const since = Math.abs(now.getTime() - Date.parse(from));
  const wait = latest ? (latest.status === 'failed' ? AFTER_FAILURE_MS : AGAIN_MS) : 0;
  const time = timeOfDay(now, timeZoneOf(site));
  return since - wait - (isWithin(time, ...QUIET) ? 0 : LONGEST_WAIT_MS);
}

/** One that stopped after a few pages, as somebody asked it to, is none. */
function latestThoroughCrawl({ db }: WorkspaceStore, site: SiteRow): CollectionRunRow | null {
  return get<CollectionRunRow>(
    db,
    `SELECT * FROM collection_runs
     WHERE site_uid = :siteUid AND run_kind = :kind AND status <> 'running'
       AND (status = 'failed' OR ifnull(summary_json ->> 'isThorough', 1))
     ORDER BY started_at DESC, id DESC LIMIT 1`,
    { siteUid: site.site_uid, kind: CRAWL_RUN },
  );
}
