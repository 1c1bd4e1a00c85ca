/*
 * Compares a site's search figures over two periods and puts together one report on what was lost,
 * why, and what to do next. The periods are settled first, as the page, query and daily figures
 * are all read within them; without a comparison an empty report goes back at once. Page movements
 * give the keys by which addresses and releases are looked up, and the search that lost most feeds
 * the site's cause. That cause goes into the reading of the pages, and both then help decide the
 * next step.
 */
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getShownDays } from '#engine/storage/warehouse/property-days.ts';
import { shownAddresses } from '#engine/storage/warehouse/shown-addresses.ts';
import { listReleases } from '#engine/storage/workspace/releases.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { exactAddresses } from '#shared/page-address.ts';
import { activeFreeze } from '#shared/releases/active-freeze.ts';
import type { Investigation, InvestigationInput } from '#shared/search/investigation.ts';
import { liveReleases } from '../../releases/live-releases.ts';
import { pageFreezes } from '../../releases/page-freezes.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { pageName } from '../../sites/page-name.ts';
import { requireSite } from '../../sites/require-site.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { movedStep } from '../moved-step.ts';
import { losingPages, pageMovements } from '../search/compare-pages.ts';
import { lastDayWithPages } from '../search/last-day-with-pages.ts';
import { type ComparedProperty, latestSearches } from '../search/latest-searches.ts';
import { queryRankings } from '../search/query-rankings.ts';
import { noCoverage } from '../search/row-coverage.ts';
import { rowCaveats } from '../search/search-caveats.ts';
import { stillLow } from '../still-low.ts';
import { investigatedPages } from './investigated-pages.ts';
import { beforeLatestRelease, investigatedReleases } from './investigated-releases.ts';
import { siteAdvice } from './investigation-advice.ts';
import { hasReason, isLessShown } from './loss-cause.ts';
import { pairCoverage } from './lost-queries.ts';
import { searchAutopsy } from './search-autopsy.ts';
import { siteCause } from './site-cause.ts';

const DEFAULT_DAYS = 28;
const MOST_QUERIES = 10;
const MOST_PAGES = 5;

/** Which pages and searches lost a site its clicks, what cost them, and what to do about it. */
export function investigation(
  stores: TaskStores,
  { siteUid, days = DEFAULT_DAYS, exactPaths, now }: InvestigationInput & { now: Date },
): Investigation {
  const { gsc, workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  const linked = searchPropertyOf(gsc, site);
  const lastDay = linked && lastDayWithPages(gsc, linked);
  // Runs without a linked property too, then with no last day, as its report is still needed for
  // the empty answer.
  const { searches, compared } = latestSearches(stores, site, days, now, lastDay);
  const { impressionsChange: _unused, ...report } = searches;
  const releases = listReleases(workspace, siteUid);
  const today = dayOfSite(site, now);
  const freeze = activeFreeze(releases, today);
  if (compared === null) return { ...report, ...nothingFound(report), freeze };

  const { property, periods, whole, stale } = compared;
  const addressesOf = (page: string) => exactAddresses(site, page);
  // Asked-for paths are passed on without the cap of MOST_PAGES. An empty list is truthy as well,
  // so it doesn't fall back to the losing pages.
  const { movements, ...pageCoverage } = exactPaths
    ? pageMovements(gsc, property, exactPaths.map(addressesOf), periods)
    : losingPages(stores, site, property, periods, MOST_PAGES);
  const keys = movements.map(({ key }) => key);
  // Matched to `keys` by position, so neither list may be sorted or filtered before this. For
  // asked-for paths, only the addresses that the path itself stands for stay.
  const addresses = shownAddresses(gsc, keys).map((shown, at) =>
    exactPaths ? shown.filter((address) => addressesOf(keys[at]!).includes(address)) : shown,
  );
  const rankings = queryRankings(gsc, property, periods, MOST_QUERIES);
  const { losses: queries, gains: _gains, ...queryCoverage } = rankings;

  const cause = siteCause(stores, site, compared, queries[0]);
  // Old figures and gaps come first, and then what was lost earlier and isn't back.
  const instead = whole && !stale ? (stillLow(stores, site, property, periods)?.next ?? null) : report.next;
  const moved = movedStep(stores, site);
  const { pages, first } = investigatedPages(stores, site, compared, movements, {
    addresses,
    siteCause: cause,
    instead,
    moved,
    freezeOf: pageFreezes(releases, today),
  });
  // Nobody is told that there is nothing to do where something became of a page.
  const ofPage = first && !hasReason(cause) && instead === null ? first : null;
  // The move comes first where the site is shown less, or where the first page's advice is that
  // very text. So cause 'demand' with a move gives the move, cause 'chance' with `instead` null
  // names the first page unless its advice is the move, and cause 'position' without a move falls
  // through to the advice for the site.
  const next =
    moved !== null && (isLessShown(cause) || ofPage?.next === moved)
      ? moved
      : ofPage
        ? `Begin with ${pageName(ofPage.key)}. ${ofPage.next}`
        : siteAdvice(cause, queries[0], instead);

  const daily = dailyClicks(gsc, compared);
  const live = releases.filter(liveReleases(workspace));
  // Only live releases count here, whereas the freezes above are read from the whole list.
  const touched = investigatedReleases(live, periods, { site, pages: keys, today });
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
    autopsy: {
      ...searchAutopsy(whole, stale),
      next,
      beforeLatestRelease: beforeLatestRelease(touched, daily, periods),
    },
    releases: touched,
    freeze,
  };
}

function dailyClicks(gsc: GscStore, { property, periods }: ComparedProperty): Investigation['daily'] {
  const [first, last] = [periods.previous.startDate, periods.current.endDate];
  const clicks = new Map(getShownDays(gsc, property, first, last).map((day) => [day.date, day.clicks]));
  // A day without a row becomes null, while a stored 0 stays 0, so a gap in the figures isn't
  // taken for a day without clicks.
  return datesBetween(first, last).map((date) => ({ date, clicks: clicks.get(date) ?? null }));
}

/** What is left to say of a site without any final day. */
function nothingFound({ filterScope, next }: Pick<Investigation, 'filterScope'> & { next: string | null }) {
  // The advice has to be text in the result, so null becomes an empty string.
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
