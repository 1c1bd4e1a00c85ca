import { get } from '#engine/storage/query.ts';
import { type CollectionRunRow, getLatestFinishedRun } from '#engine/storage/workspace/collection-runs.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { DAY_MS, HOUR_MS } from '#shared/durations.ts';
import { isWithin, timeOfDay } from '#shared/time-of-day.ts';
import { onceOnline } from '../collect/once-online.ts';
import type { DueTask } from '../jobs/due-task.ts';
import type { ServiceContext } from '../service-context.ts';
import { timeZoneOf } from '../sites/day-of-site.ts';
import { isOfPresentAddress } from '../sites/present-address.ts';
import { CRAWL_RUN, MOST_PAGES, PAGES_AT_ONCE } from './crawl-site.ts';

/** Half a day short of a week, so that it stays a matter of the same night. */
const AGAIN_MS = 6.5 * DAY_MS;
/** As long as a night, so that it is never the same one. */
const NEXT_NIGHT_MS = 4 * HOUR_MS;
/** Some computers are never on at night. */
const LONGEST_WAIT_MS = 1.5 * DAY_MS;
/** Where the site is, when hardly anybody visits it. */
const QUIET = ['01:00', '05:00'] as const;

/** Every page of each site once a week, one site after another. What is new on a site gets a look at a few pages soon. */
export const weeklyCrawls: DueTask = {
  name: 'weekly_crawls',
  goesOnInDoubt: true,
  isDue: (_lastDone, service) => crawlDue(service) !== undefined,
  run: (helpers) =>
    onceOnline(helpers, async () => {
      const { service } = helpers;
      const due = crawlDue(service);
      if (due) {
        const { siteUid, maxPages } = due;
        // Nobody waits for it: it can take most of an hour.
        service.jobs.start('crawl', { payload: { siteUid, maxPages }, actor: 'scheduler', siteUid });
      }
      return {};
    }),
};

/**
 * First a look at a few pages, which takes a minute. Else the one that has waited longest, since all sites of a large agency
 * can take more than a week.
 */
function crawlDue({ stores: { workspace }, jobs }: ServiceContext) {
  if (jobs.active().some(({ kind }) => kind === 'crawl')) return undefined;
  const now = new Date();
  const [first] = listSites(workspace)
    // Prospects are looked at once, to win them as clients.
    .filter((site) => site.cadence_mode !== 'prospect_only' && !jobs.isBusyWith(site.site_uid))
    .flatMap((site) => [
      { siteUid: site.site_uid, maxPages: PAGES_AT_ONCE, waitedMs: unseenMs(workspace, site, now) },
      { siteUid: site.site_uid, maxPages: MOST_PAGES, waitedMs: overdueMs(workspace, site, now) },
    ])
    .filter(({ waitedMs }) => waitedMs >= 0)
    .sort((a, b) => a.maxPages - b.maxPages || b.waitedMs - a.waitedMs);
  return first;
}

/** For how long there has been something new that no crawl has seen. Below zero where there is nothing. */
function unseenMs(workspace: WorkspaceStore, site: SiteRow, now: Date): number {
  const last = getLatestFinishedRun(workspace, site.site_uid, CRAWL_RUN);
  // A site that was never seen comes before all others.
  if (!last || !isOfPresentAddress(last, site)) return now.getTime();
  return checkedLiveMs(workspace, site, last.started_at, now);
}

/** Below zero for a site that isn't due yet. */
function overdueMs(workspace: WorkspaceStore, site: SiteRow, now: Date): number {
  const last = latestThoroughCrawl(workspace, site);
  const latest = last && isOfPresentAddress(last, site) ? last : null;
  // After a new address, a site waits as a new one does.
  const from = latest?.started_at ?? (last ? site.updated_at : site.created_at);
  // A time in the future is that of a clock that has been set right since.
  const since = Math.abs(now.getTime() - Date.parse(from));
  const wait = latest ? (latest.status === 'failed' ? NEXT_NIGHT_MS : AGAIN_MS) : 0;
  const overdue = Math.max(since - wait, checkedLiveMs(workspace, site, from, now) - NEXT_NIGHT_MS);
  const time = timeOfDay(now, timeZoneOf(site));
  return overdue - (isWithin(time, ...QUIET) ? 0 : LONGEST_WAIT_MS);
}

/** A look at a few pages is none, also where the site has no more: its host may show a change only later. */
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

/** How long ago a page of a Work Order was first checked live since then. Below zero where none was. */
function checkedLiveMs({ db }: WorkspaceStore, site: SiteRow, since: string, now: Date): number {
  const { at } = get<{ at: string | null }>(
    db,
    `SELECT min(recorded_at) AS at FROM work_order_verification
     WHERE site_uid = :siteUid AND kind = 'live' AND recorded_at >= :since`,
    { siteUid: site.site_uid, since },
  )!;
  return at === null ? -1 : now.getTime() - Date.parse(at);
}
