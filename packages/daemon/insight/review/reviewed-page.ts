import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { getWatchedSearchRows } from '#engine/storage/warehouse/window-figures.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { type Period, periodsEnding, type TwoPeriods } from '#shared/history/periods.ts';
import type { ReviewWindow } from '#shared/inbox/opportunity-review.ts';
import type { SearchMovement } from '#shared/search/search-changes.ts';
import { ownPages } from '../../sites/own-pages.ts';
import { pageAddresses, typedPath } from '../../sites/page-address.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { comparePages } from '../search/compare-pages.ts';
import { coversAll } from '../search/row-coverage.ts';
import { searchRankings } from '../search/search-rankings.ts';
import { searchSeason } from '../search/search-season.ts';
import { isUsual, ROOTS_OF_THE_WORST, type Season } from '../usual-change.ts';

/** A page with its clicks in a week and in 28 days, each against as many days before. */
export interface ReviewedPage {
  url: string;
  week: ReviewWindow | null;
  longer: ReviewWindow | null;
  /** Google had clicks for it in the week before, and doesn't name it in the latest. That can't be compared. */
  isGone: boolean;
  /** It lost more in one of the two than chance and the season bring. */
  isUnusual: boolean;
}

interface Comparison {
  /** Without every row of both periods there is nothing to tell of any page. */
  isWhole: boolean;
  windows: ReadonlyMap<string, ReviewWindow>;
}

/** So many losses are looked through in each comparison, since some pages are frozen or worked on already. */
const MOST_LOSSES = 10;

/** The pages that lost most clicks lately, or the one under a path. Null while too many days are missing. */
export function reviewedPages(
  stores: TaskStores,
  site: SiteRow,
  property: SearchProperty,
  through: string,
  path: string | undefined,
): ReviewedPage[] | null {
  const { gsc } = stores;
  const weeks = { days: 7, ...periodsEnding(through, 7) };
  const months = { days: 28, ...periodsEnding(through, 28) };
  const isOwn = ownPages(stores, site);
  const losses = (periods: typeof weeks) =>
    searchRankings(gsc, property, 'page', periods, { isOwn, limit: MOST_LOSSES }).losses.map(
      ({ key }) => key,
    );
  const addresses =
    path === undefined
      ? [...losses(weeks), ...losses(months)]
      : pageAddresses(site, typedPath(site, path) ?? path);
  const compare = (periods: typeof weeks): Comparison => {
    const { movements, ...coverage } = comparePages(gsc, property, addresses, periods);
    return {
      isWhole: coversAll(coverage, periods.days),
      windows: new Map(movements.map((movement) => [movement.key, reviewWindow(periods, movement)])),
    };
  };
  const [week, longer] = [compare(weeks), compare(months)];
  if (!week.isWhole && !longer.isWhole) return null;
  const seasons = { week: searchSeason(gsc, property, weeks), longer: searchSeason(gsc, property, months) };
  const isUnusual = (url: string) =>
    isUnusualLoss(week.windows.get(url), seasons.week) ||
    isUnusualLoss(longer.windows.get(url), seasons.longer);
  const gone = week.isWhole ? goneAddresses(gsc, property, addresses, weeks) : new Set();
  const pages = [...new Set(addresses)].map((url) => ({
    url,
    week: week.windows.get(url) ?? null,
    longer: longer.windows.get(url) ?? null,
    isGone: gone.has(url),
    isUnusual: isUnusual(url),
  }));
  return path === undefined ? pages : pages.sort((a, b) => clicksOf(b) - clicksOf(a)).slice(0, 1);
}

/** Those that had clicks in the earlier period and have no row in the latest. */
function goneAddresses(
  gsc: GscStore,
  { siteUid, sourceId }: SearchProperty,
  addresses: string[],
  { previous, current }: TwoPeriods,
): Set<string> {
  const rowsIn = ({ startDate, endDate }: Period) =>
    getWatchedSearchRows(gsc, siteUid, sourceId, 'page', addresses, startDate, endDate, UNFILTERED);
  const latest = new Set(rowsIn(current).map(({ key }) => key));
  const before = rowsIn(previous).filter(({ key, clicks }) => clicks > 0 && !latest.has(key));
  return new Set(before.map(({ key }) => key));
}

function isUnusualLoss(window: ReviewWindow | undefined, season: Season): boolean {
  if (!window || window.clicksChange >= 0) return false;
  const { preClicks: previous, postClicks: current } = window;
  return !isUsual({ previous, current }, season, ROOTS_OF_THE_WORST);
}

/** The page's clicks, to choose among its addresses: the others mostly redirect to the one that has them. */
function clicksOf({ week, longer, isGone }: ReviewedPage): number {
  const window = longer ?? week;
  return window ? window.preClicks + window.postClicks : isGone ? 0 : -1;
}

function reviewWindow({ previous, current }: TwoPeriods, movement: SearchMovement): ReviewWindow {
  return {
    preStart: previous.startDate,
    preEnd: previous.endDate,
    postStart: current.startDate,
    postEnd: current.endDate,
    preClicks: movement.previous.clicks,
    postClicks: movement.current.clicks,
    clicksChange: movement.clicksChange,
  };
}
