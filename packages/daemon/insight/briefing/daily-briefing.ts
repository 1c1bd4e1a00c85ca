import { listReleases } from '#engine/storage/workspace/releases.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type {
  BriefingInput,
  BriefingSite,
  DailyBriefing,
  SearchWindow,
} from '#shared/briefing/daily-briefing.ts';
import { activeFreeze } from '#shared/releases/active-freeze.ts';
import type { SearchPeriod } from '#shared/search/search-changes.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { requireSite } from '../../sites/require-site.ts';
import type { TaskStores } from '../../store-work/store-tasks.ts';
import { latestSearches } from '../search/latest-searches.ts';
import { weekOfTraffic } from './week-of-traffic.ts';

const SITES_ON_PAGE = 12;
const DAYS = 7;

/** How several sites did in their latest week against the one before: those that are named, or a page of all. */
export function dailyBriefing(
  stores: TaskStores,
  { siteUids, offset = 0, now }: BriefingInput & { now: Date },
): DailyBriefing {
  const { workspace } = stores;
  const covered = siteUids?.map((siteUid) => requireSite(workspace, { siteUid })) ?? trackedSites(stores);
  const shown = siteUids ? covered : covered.slice(offset, offset + SITES_ON_PAGE);
  return {
    generatedAt: isoUtcNow(now),
    total: covered.length,
    offset,
    sites: shown.map((site) => briefingSite(stores, site, now)),
  };
}

/** By name. Prospects have no figures of their own to brief on. */
export function trackedSites({ workspace }: Pick<TaskStores, 'workspace'>): SiteRow[] {
  return listSites(workspace).filter(({ client_group }) => client_group !== 'prospect');
}

function briefingSite(stores: TaskStores, site: SiteRow, now: Date): BriefingSite {
  const { site_uid: siteUid, slug, name, domain } = site;
  const search = weekOfSearches(stores, site, now);
  const today = dayOfSite(site, now);
  return {
    siteUid,
    slug,
    name,
    domain,
    search,
    traffic: weekOfTraffic(stores.workspace, site, search.through, today),
    freeze: activeFreeze(listReleases(stores.workspace, siteUid), today),
  };
}

function weekOfSearches(stores: TaskStores, site: SiteRow, now: Date): BriefingSite['search'] {
  const { searches, compared } = latestSearches(stores, site, DAYS, now);
  const {
    filterScope: scope,
    dataThrough: through,
    previous,
    current,
    clicksChange: change,
    next,
  } = searches;
  return {
    scope,
    through,
    stale: compared?.stale ?? false,
    previous: previous && searchWindow(previous),
    current: current && searchWindow(current),
    change,
    next,
  };
}

function searchWindow({ position: _unused, ...week }: SearchPeriod): SearchWindow {
  return week;
}
