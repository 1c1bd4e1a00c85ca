import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { periodsEnding, type TwoPeriods } from '#shared/history/periods.ts';
import type { ReviewWindow } from '#shared/inbox/opportunity-review.ts';
import { otherAddresses, pageAddresses, typedPath } from '#shared/page-address.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { type ComparedPage, comparePages, losingPages, pageMovement } from '../search/compare-pages.ts';
import { coversAll } from '../search/row-coverage.ts';
import { searchSeason } from '../search/search-season.ts';
import { isLoweredByChristmas, isUsual, type Season } from '../usual-change.ts';

/** A page with its clicks in a week and in 28 days, each against as many days before. */
export interface ReviewedPage {
  url: string;
  week: ReviewWindow | null;
  longer: ReviewWindow | null;
  /** Google had clicks for it in the week before, and doesn't name it in the latest. That can't be compared. */
  isGone: boolean;
  /** It lost more over 28 days than chance and the season bring. In a single week some page often does. */
  isUnusual: boolean;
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
  const losses = (periods: typeof weeks) =>
    losingPages(stores, site, property, periods, MOST_LOSSES).movements.map(({ key }) => key);
  const addresses =
    path === undefined
      ? [...new Set([...losses(weeks), ...losses(months)])].map((address) => otherAddresses(address))
      : [pageAddresses(site, typedPath(site, path) ?? path)];
  const compare = (periods: typeof weeks) => {
    const { pages, ...coverage } = comparePages(gsc, property, addresses, periods);
    return { pages, isWhole: coversAll(coverage, periods.days) };
  };
  const [week, longer] = [compare(weeks), compare(months)];
  // Without every row of both periods there is nothing to tell of any page.
  if (!week.isWhole && !longer.isWhole) return null;
  const season = { ...searchSeason(gsc, property, months), isChristmas: isLoweredByChristmas(months) };
  const pages = addresses.map(([address], at): ReviewedPage => {
    const [inWeek, inLonger] = [week.pages[at], longer.pages[at]];
    const windows = { week: reviewWindow(weeks, inWeek), longer: reviewWindow(months, inLonger) };
    return {
      url: (inWeek ?? inLonger)?.key ?? address!,
      ...windows,
      isGone: Boolean(inWeek?.previous?.clicks) && inWeek?.current === null,
      isUnusual: isUnusualLoss(windows.longer, season),
    };
  });
  return [...new Map(pages.map((page) => [page.url, page])).values()];
}

function isUnusualLoss(window: ReviewWindow | null, season: Season): boolean {
  if (!window || window.clicksChange >= 0) return false;
  const { preClicks: previous, postClicks: current } = window;
  return !isUsual({ previous, current }, season);
}

function reviewWindow(
  { previous, current }: TwoPeriods,
  page: ComparedPage | null | undefined,
): ReviewWindow | null {
  const movement = pageMovement(page);
  return (
    movement && {
      preStart: previous.startDate,
      preEnd: previous.endDate,
      postStart: current.startDate,
      postEnd: current.endDate,
      preClicks: movement.previous.clicks,
      postClicks: movement.current.clicks,
      clicksChange: movement.clicksChange,
    }
  );
}
