import { get } from '#engine/storage/query.ts';
import { deadAddresses } from '#engine/storage/workspace/alerts.ts';
import { getLatestSiteCheck } from '#engine/storage/workspace/site-checks.ts';
import { getLatestSiteFetch, type SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { HOUR_MS } from '#shared/durations.ts';
import type { JobHelpers } from '../jobs/job.ts';
import type { Stored } from '../service-context.ts';
import { checkCertificate } from '../site-checks/check-certificate.ts';
import { checkCrawlerFiles } from '../site-checks/check-site.ts';
import { fetchSiteFile } from '../site-checks/fetch-site-file.ts';
import { deadBecause } from './detectors/dead-urls.ts';
import { recentFetches } from './detectors/fetched-files.ts';
import { onItsOwn } from './on-its-own.ts';
import { trafficPages } from './traffic-pages.ts';

const LOOK_EVERY_MS = 6 * HOUR_MS;
/** What was seen once is looked at again this soon. */
const LOOK_AGAIN_MS = HOUR_MS / 4;
const PAGES_EVERY_MS = 23 * HOUR_MS;
/** Spreads the work over the day, so that no round takes long. */
const MOST_SITES = 5;
/** After that no further page of a site is asked for. Until a round is over, nobody looks whether other sites answer. */
const LONGEST_MS = 60_000;

type Helpers = Pick<JobHelpers, 'service' | 'signal'>;

/**
 * A few times a day, fetches of each site what the slower detectors judge: its robots.txt, sitemaps and certificate,
 * and once a day its pages with traffic. What a snapshot has fetched meanwhile is fetched again only with the pages.
 */
export async function lookCloser(sites: readonly SiteRow[], helpers: Helpers): Promise<SiteRow[]> {
  const due = sites
    .map((site) => ({ site, overdueMs: overdueMs(helpers.service, site) }))
    .filter(({ overdueMs }) => overdueMs >= 0)
    // With hundreds of sites there are always more of them due, and the last would never have their turn.
    .sort((a, b) => b.overdueMs - a.overdueMs)
    .slice(0, MOST_SITES)
    .map(({ site }) => site);
  const others = sites.values().filter((site) => !due.includes(site) && arePagesDue(helpers.service, site));
  due.push(...others.take(MOST_SITES - due.length));
  await Promise.all(due.map((site) => onItsOwn(site, helpers, () => lookAt(site, helpers))));
  return due;
}

/** Below zero for a site that isn't due yet. */
function overdueMs({ stores }: Stored, { site_uid: siteUid }: SiteRow): number {
  const latest = getLatestSiteFetch(stores.workspace, siteUid, 'robots');
  // A new site's first look is part of its first snapshot. One that is out of order has nothing to show.
  if (!latest || !lastAnswer(stores.workspace, siteUid)) return -1;
  const age = Date.now() - Date.parse(latest.fetched_at);
  if (age < 0) return 0;
  return age - (sawSomethingOnce(stores.workspace, siteUid) ? LOOK_AGAIN_MS : LOOK_EVERY_MS);
}

/**
 * Snapshots leave the pages out, yet put off the next look. On a computer that is on for a few hours a day, the pages
 * would never have their turn.
 */
function arePagesDue({ stores }: Stored, site: SiteRow): boolean {
  const { workspace } = stores;
  const latest = getLatestSiteFetch(workspace, site.site_uid, 'url');
  if (latest && Date.now() - Date.parse(latest.fetched_at) < PAGES_EVERY_MS) return false;
  return lastAnswer(workspace, site.site_uid) !== null && trafficPages({ stores }, site).length > 0;
}

async function lookAt(site: SiteRow, { service, signal }: Helpers): Promise<void> {
  const home = lastAnswer(service.stores.workspace, site.site_uid);
  if (!home) return;
  await checkCrawlerFiles(site, home, { service, signal });
  const { protocol, host } = new URL(home);
  if (protocol === 'https:') await checkCertificate(service, site, host, signal);
  const timeIsUp = AbortSignal.timeout(LONGEST_MS);
  for (const url of pagesDue(service, site)) {
    if (timeIsUp.aborted) break;
    await fetchSiteFile(service, site, 'url', { url, maxBytes: 1000, signal }, () => ({}));
  }
}

/** The address at which the site's home page is, when it answered the last check. */
function lastAnswer(workspace: WorkspaceStore, siteUid: string): string | null {
  const latest = getLatestSiteCheck(workspace, siteUid);
  return latest?.outcome === 'ok' ? latest.final_url : null;
}

function sawSomethingOnce({ db }: WorkspaceStore, siteUid: string): boolean {
  const once = get(
    db,
    `SELECT 1 FROM alert_detector_runs, json_each(quiet_json) AS quiet
     WHERE site_uid = :siteUid AND quiet.value ->> 'code' = 'seen_once'`,
    { siteUid },
  );
  return once !== null;
}

/**
 * Pages that weren't there when they were fetched, then those that weren't fetched today. Last come those that gave no
 * clear answer, since they may take all the time there is.
 */
function pagesDue({ stores }: Stored, site: SiteRow): string[] {
  const now = new Date();
  const latest = new Map<string, SiteFetchRow>();
  for (const fetch of recentFetches(stores.workspace, site, 'url', now)) {
    latest.getOrInsert(fetch.url, fetch);
  }
  // Nobody clicks on a page that is long gone, and after days without a look no fetch tells of it either.
  const alerted = deadAddresses(stores.workspace, site.site_uid)
    .filter((url) => URL.canParse(url) && !latest.has(url))
    .map((url) => ({ url }));
  const missing = [...latest.values()].filter((fetch) => typeof deadBecause(fetch, site) === 'string');
  const unclear = [...latest.values()].filter((fetch) => deadBecause(fetch, site) === null);
  const isFresh = (url: string) => {
    const fetch = latest.get(url);
    return fetch !== undefined && now.getTime() - Date.parse(fetch.fetched_at) < PAGES_EVERY_MS;
  };
  const rest = trafficPages({ stores }, site).filter(({ url }) => !isFresh(url));
  return [...new Set([...missing, ...alerted, ...rest, ...unclear].map(({ url }) => url))];
}
