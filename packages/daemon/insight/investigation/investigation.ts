import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getShownDays } from '#engine/storage/warehouse/property-days.ts';
import { listReleases } from '#engine/storage/workspace/releases.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { pageAddresses, typedPath } from '#shared/page-address.ts';
import { activeFreeze } from '#shared/releases/active-freeze.ts';
import type { Investigation, InvestigationInput } from '#shared/search/investigation.ts';
import { liveReleases } from '../../releases/live-releases.ts';
import { pageFreezes } from '../../releases/page-freezes.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { ownPages } from '../../sites/own-pages.ts';
import { pageName } from '../../sites/page-name.ts';
import { requireSite } from '../../sites/require-site.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { branchPages } from '../opportunities/branch-pages.ts';
import { losingPages, movedPages } from '../search/compare-pages.ts';
import { lastDayWithPages } from '../search/last-day-with-pages.ts';
import { type ComparedProperty, latestSearches } from '../search/latest-searches.ts';
import { queryRankings } from '../search/query-rankings.ts';
import { noCoverage } from '../search/row-coverage.ts';
import { rowCaveats } from '../search/search-caveats.ts';
import { lossSeason } from '../search/search-season.ts';
import { stillLow } from '../still-low.ts';
import { beforeLatestRelease, investigatedReleases } from './investigated-releases.ts';
import { frozenAdvice, pageAdvice, siteAdvice } from './investigation-advice.ts';
import { longerComparison } from './longer-comparison.ts';
import { hasReason, siteCause } from './loss-cause.ts';
import { lostQueriesOfPages, pairCoverage } from './lost-queries.ts';
import { missingPageAdvice } from './missing-page.ts';
import { pageCauses } from './page-causes.ts';
import { searchAutopsy } from './search-autopsy.ts';

const DEFAULT_DAYS = 28;
const MOST_QUERIES = 10;
const MOST_PAGES = 5;

/** Which pages and searches lost a site its clicks, and whether it was shown less or chosen less. */
export function investigation(
  stores: TaskStores,
  { siteUid, days = DEFAULT_DAYS, exactPaths, now }: InvestigationInput & { now: Date },
): Investigation {
  const { gsc, workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  const linked = searchPropertyOf(gsc, site);
  const lastDay = linked && lastDayWithPages(gsc, linked);
  const { searches, compared } = latestSearches(stores, site, days, now, lastDay);
  const { impressionsChange: _unused, ...report } = searches;
  const releases = listReleases(workspace, siteUid);
  const today = dayOfSite(site, now);
  const freeze = activeFreeze(releases, today);
  if (compared === null) return { ...report, ...nothingFound(report), freeze };

  const { property, periods, whole, stale } = compared;
  const known = {
    totalsStep: report.next,
    stillLow: stillLow(stores, site, property, periods),
  };
  const isOwn = ownPages(stores, site);
  const areBranches = branchPages(workspace, site);
  const { movements, ...pageCoverage } = exactPaths
    ? movedPages(
        gsc,
        property,
        exactPaths.map((path) => pageAddresses(site, typedPath(site, path) ?? path)),
        periods,
      )
    : losingPages(stores, site, property, periods, MOST_PAGES);
  const {
    losses: queries,
    gains: _gains,
    ...queryCoverage
  } = queryRankings(gsc, property, periods, MOST_QUERIES);
  const addresses = movements.map(({ key }) => key);
  const lostQueries = lostQueriesOfPages(gsc, property, addresses, periods, { isOwn, areBranches });
  const freezeOf = pageFreezes(releases, today);
  const daily = dailyClicks(gsc, compared);
  const live = releases.filter(liveReleases(workspace));
  const touched = investigatedReleases(live, periods, { site, pages: addresses, today });
  const autopsy = searchAutopsy(whole, stale);
  const cause = siteCause(autopsy, whole, queries[0], lossSeason(gsc, property, periods), () =>
    longerComparison(stores, site, property, { whole: whole!, periods }),
  );
  const causes = stale ? new Map<string, null>() : pageCauses(gsc, property, movements, periods, cause);
  const missing = new Map(
    movements.map(({ key }) => [key, missingPageAdvice(workspace, site, key)] as const),
  );
  const pages = movements.map((movement) => {
    const { key } = movement;
    const [queries, freeze, gone] = [lostQueries.get(key) ?? [], freezeOf(key), missing.get(key)];
    const found = searchAutopsy(movement, stale);
    const advice = gone ?? pageAdvice(found, causes.get(key) ?? null, known, queries);
    return {
      ...movement,
      queries,
      freeze,
      next: freeze.active && !gone ? frozenAdvice(freeze) : advice,
      autopsy: { ...found, next: advice },
    };
  });
  const worst = pages.find(
    ({ key, freeze }) => missing.get(key) ?? (hasReason(causes.get(key)) && !freeze.active),
  );
  // Nobody is told that there is nothing to do where something became of a page.
  const next =
    worst && whole && !stale && !hasReason(cause) && !known.stillLow
      ? `Begin with ${pageName(worst.key)}. ${worst.next}`
      : siteAdvice(autopsy, cause, known, queries[0]);
  return {
    ...report,
    pages,
    queries,
    caveats: rowCaveats(days, report.filterScope, { pages: pageCoverage, queries: queryCoverage }),
    next,
    stale,
    daily,
    pageCoverage,
    queryCoverage,
    pairCoverage: pairCoverage(gsc, property.sourceId, periods),
    autopsy: { ...autopsy, next, beforeLatestRelease: beforeLatestRelease(touched, daily, periods) },
    releases: touched,
    freeze,
  };
}

function dailyClicks(gsc: GscStore, { property, periods }: ComparedProperty): Investigation['daily'] {
  const [first, last] = [periods.previous.startDate, periods.current.endDate];
  const clicks = new Map(getShownDays(gsc, property, first, last).map((day) => [day.date, day.clicks]));
  return datesBetween(first, last).map((date) => ({ date, clicks: clicks.get(date) ?? null }));
}

/** What is left to say of a site without any final day. */
function nothingFound({ filterScope, next }: Pick<Investigation, 'filterScope'> & { next: string | null }) {
  const advice = next ?? '';
  const [pageCoverage, queryCoverage] = [noCoverage('page', filterScope), noCoverage('query', filterScope)];
  return {
    pages: [],
    queries: [],
    caveats: [],
    next: advice,
    stale: false,
    daily: [],
    pageCoverage,
    queryCoverage,
    pairCoverage: pageCoverage,
    autopsy: {
      state: 'incomplete',
      factors: [],
      positionChange: null,
      next: advice,
      beforeLatestRelease: null,
    },
    releases: [],
  } satisfies Partial<Investigation>;
}
