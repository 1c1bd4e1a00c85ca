import { listReleases } from '#engine/storage/workspace/releases.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type {
  BriefingInput,
  BriefingSite,
  DailyBriefing,
  SearchWindow,
} from '#shared/briefing/daily-briefing.ts';
import { meaningful } from '#shared/history/count-change.ts';
import { periodsEnding } from '#shared/history/periods.ts';
import { floors } from '#shared/history/source-coverage.ts';
import { plainDate } from '#shared/plain-date.ts';
import { activeFreeze } from '#shared/releases/active-freeze.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { requireSite } from '../../sites/require-site.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';
import { searchScope } from '../../sites/search-scope.ts';
import type { TaskStores } from '../../store-work/store-tasks.ts';
import { isSearchStale } from '../search/is-search-stale.ts';
import { searchPeriod } from '../search/search-period.ts';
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

function weekOfSearches({ gsc }: TaskStores, site: SiteRow, now: Date): BriefingSite['search'] {
  const property = searchPropertyOf(gsc, site);
  const scope = property?.filterScope ?? searchScope(site);
  const through = property?.dataThrough ?? null;
  if (property === null || through === null) {
    const next = site.gsc_property?.trim()
      ? 'Collect its Search Console history, or wait for tomorrow morning.'
      : "Link a Search Console property in the site's settings.";
    return { scope, through: null, stale: false, previous: null, current: null, change: null, next };
  }
  const periods = periodsEnding(through, DAYS);
  const [previous, current] = [periods.previous, periods.current].map((period): SearchWindow => {
    const { position: _unused, ...week } = searchPeriod(gsc, property, { ...period, days: DAYS });
    return week;
  }) as [SearchWindow, SearchWindow];
  const stale = isSearchStale(through, now);
  const change =
    previous.clicks === null || current.clicks === null ? null : current.clicks - previous.clicks;
  const next = stale
    ? `Find out why no searches have come in since ${plainDate(through)}.`
    : nextStep(previous.clicks, current.clicks);
  return { scope, through, stale, previous, current, change, next };
}

function nextStep(before: number | null, after: number | null): string | null {
  if (before === null || after === null)
    return 'Collect the days that are missing before comparing the weeks.';
  const isLoss = after < before && meaningful(before, after, floors.clicks);
  return isLoss ? 'Investigate which pages and searches lost clicks.' : null;
}
