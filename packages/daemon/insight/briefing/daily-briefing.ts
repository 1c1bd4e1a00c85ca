/*
 * Puts together an entry per site from its searches, its organic visits and its releases.
 * briefedSites picks the sites, and briefingSite then reads them one after another. The searches
 * have to be read first, because the last day they reach decides which week the visits are taken
 * from.
 */
import { listReleases } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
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
import type { TaskStores } from '../../store-work/task-stores.ts';
import { latestSearches } from '../search/latest-searches.ts';
import { organicTraffic } from '../timeline/organic-traffic.ts';
import { briefedSites } from './briefed-sites.ts';

const SITES_ON_PAGE = 12;
/**
 * Searches and visits share this length, so that clicks and sessions cover equally long weeks.
 */
const DAYS = 7;

/** How several sites did in their latest week against the one before: those that are named, or a page of all. */
export function dailyBriefing(
  stores: TaskStores,
  { now, ...input }: BriefingInput & { now: Date },
): DailyBriefing {
  // Once the sites are taken out, total and offset are left, and they go into the answer
  // unchanged.
  const { sites, ...page } = briefedSites(stores.workspace, input, SITES_ON_PAGE);
  return {
    generatedAt: isoUtcNow(now),
    ...page,
    sites: sites.map((site) => briefingSite(stores, site, now)),
  };
}

function briefingSite(stores: TaskStores, site: SiteRow, now: Date): BriefingSite {
  const { site_uid: siteUid, slug, name, domain } = site;
  const search = weekOfSearches(stores, site, now);
  // The calendar day at the site, by which visits and freezes are judged; the searches get the
  // exact moment instead.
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
    whoseSearches,
  } = searches;
  // Without a comparison the site counts as not stale, and a missing week stays null instead of
  // turning into zeros.
  return {
    scope,
    through,
    stale: compared?.stale ?? false,
    previous: previous && searchWindow(previous),
    current: current && searchWindow(current),
    ...(whoseSearches && { whoseSearches }),
    change,
    next,
  };
}

/**
 * Drops the position and passes the other figures of the week on.
 */
function searchWindow({ position: _unused, ...week }: SearchPeriod): SearchWindow {
  return week;
}

/** The visits of the same week. Without any searches, those of the latest week that has some. */
function weekOfTraffic(
  workspace: WorkspaceStore,
  site: SiteRow,
  searchThrough: string | null,
  today: string,
): BriefingSite['traffic'] {
  // Without searches, endDate is left out, not passed as null, and organicTraffic settles the week
  // itself. A limit of 1 is enough because just the first source and landing page are read below.
  const week = { days: DAYS, limit: 1, ...(searchThrough && { endDate: searchThrough }) };
  const traffic = organicTraffic(workspace, site, week, today);
  const { state, startDate, endDate, knownDays, organicSessions: sessions, whoseVisits } = traffic;
  return {
    state,
    startDate,
    endDate,
    knownDays,
    sessions,
    ...(whoseVisits && { whoseVisits }),
    leadingSource: traffic.sources.rows[0] ?? null,
    leadingPage: traffic.landingPages.rows[0] ?? null,
  };
}
