import { get } from '#engine/storage/query.ts';
import type { CollectionRunRow } from '#engine/storage/workspace/collection-runs.ts';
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
/** Some computers are never on at night. */
const LONGEST_WAIT_MS = 1.5 * DAY_MS;
/** Where the site is, when hardly anybody visits it. */
const QUIET = ['01:00', '05:00'] as const;
/** As long as a night, so that it is never the same one. */
const NEXT_NIGHT_MS = 4 * HOUR_MS;

/** A look at a few pages is none, also where a site has no more: some hosts show a change only later. */
const IS_THOROUGH = "(status = 'failed' OR ifnull(summary_json ->> 'isThorough', 1))";
/** A crawl that this computer cut short is made up for. */
const IS_OVER = "ifnull(summary_json ->> 'interrupted_reason', '') NOT IN ('offline', 'service_stops')";

interface Crawl extends CollectionRunRow {
  /** How long after it began a page of a Work Order was first checked live, so that what it found may be mended. */
  checked_after_ms: number | null;
}

/**
 * Every page of each site once a week, one site after another. Where there is something new to see, a few pages are read
 * soon, and all of them in the next night.
 */
export const weeklyCrawls: DueTask = {
  name: 'weekly_crawls',
  goesOnInDoubt: true,
  isDue: (_lastDone, service) => dueCrawl(service) !== undefined,
  run: (helpers) =>
    onceOnline(helpers, async () => {
      const { service } = helpers;
      const due = dueCrawl(service);
      if (due) {
        const { siteUid, maxPages } = due;
        // Nobody waits for it: it can take most of an hour.
        service.jobs.start('crawl', { payload: { siteUid, maxPages }, actor: 'scheduler', siteUid });
      }
      return {};
    }),
};

/** The one that has waited longest, since all sites of a large agency can take more than a week. */
function dueCrawl({ stores: { workspace }, jobs }: ServiceContext) {
  if (jobs.active().some(({ kind }) => kind === 'crawl')) return undefined;
  const now = new Date();
  const [first] = listSites(workspace)
    // Prospects are looked at once, to win them as clients.
    .filter((site) => site.cadence_mode !== 'prospect_only' && !jobs.isBusyWith(site.site_uid))
    .map((site) => {
      const waitedMs = overdueMs(workspace, site, now);
      return waitedMs >= 0
        ? { siteUid: site.site_uid, maxPages: MOST_PAGES, waitedMs }
        : { siteUid: site.site_uid, maxPages: PAGES_AT_ONCE, waitedMs: unseenMs(workspace, site, now) };
    })
    .filter(({ waitedMs }) => waitedMs >= 0)
    .sort((a, b) => b.waitedMs - a.waitedMs);
  return first;
}

/** For how long no crawl has seen a site where there is something new. Below zero for any other. */
function unseenMs(workspace: WorkspaceStore, site: SiteRow, now: Date): number {
  const last = latestCrawl(workspace, site, IS_OVER);
  if (!last || !isOfPresentAddress(last, site)) return now.getTime();
  return last.checked_after_ms === null ? -1 : now.getTime() - Date.parse(last.started_at);
}

/** Below zero for a site that isn't due yet. */
function overdueMs(workspace: WorkspaceStore, site: SiteRow, now: Date): number {
  const last = latestCrawl(workspace, site, IS_THOROUGH);
  const latest = last && isOfPresentAddress(last, site) ? last : null;
  // After a new address, a site waits as a new one does.
  const from = latest?.started_at ?? (last ? site.updated_at : site.created_at);
  // A time in the future is that of a clock that has been set right since.
  const since = Math.abs(now.getTime() - Date.parse(from));
  const outdatedAfter = latest?.status === 'failed' ? 0 : (latest?.checked_after_ms ?? AGAIN_MS);
  const wait = latest ? Math.min(outdatedAfter + NEXT_NIGHT_MS, AGAIN_MS) : 0;
  const time = timeOfDay(now, timeZoneOf(site));
  return since - wait - (isWithin(time, ...QUIET) ? 0 : LONGEST_WAIT_MS);
}

function latestCrawl({ db }: WorkspaceStore, { site_uid: siteUid }: SiteRow, which: string): Crawl | null {
  return get<Crawl>(
    db,
    `SELECT *, (
       SELECT 1000 * (unixepoch(min(recorded_at)) - unixepoch(started_at)) FROM work_order_verification AS checks
       WHERE checks.site_uid = :siteUid AND kind = 'live' AND recorded_at > started_at
     ) AS checked_after_ms
     FROM collection_runs
     WHERE site_uid = :siteUid AND run_kind = :kind AND status <> 'running' AND ${which}
     ORDER BY started_at DESC, id DESC LIMIT 1`,
    { siteUid, kind: CRAWL_RUN },
  );
}
