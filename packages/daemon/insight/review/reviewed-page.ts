import { shownAddresses } from '#engine/storage/warehouse/shown-addresses.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { periodsEnding, type TwoPeriods } from '#shared/history/periods.ts';
import type { ReviewWindow } from '#shared/inbox/opportunity-review.ts';
import { withoutMarks } from '#shared/page-address.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { hasReason } from '../investigation/loss-cause.ts';
import { pageCauses } from '../investigation/page-causes.ts';
import { type ComparedPage, comparePages, losingPages, pageMovement } from '../search/compare-pages.ts';
import { coversAll } from '../search/row-coverage.ts';

/** A page with its clicks in a week and in 28 days, each against as many days before. */
export interface ReviewedPage {
  url: string;
  week: ReviewWindow | null;
  longer: ReviewWindow | null;
  /** Google had clicks for it before, and doesn't name it in the latest week. That can't be compared. */
  isGone: boolean;
  /** It lost more over 28 days than chance and the season bring. In a single week some page often does. */
  isUnusual: boolean;
}

/** So many losses are looked through in each comparison, since some pages are frozen or worked on already. */
const MOST_LOSSES = 10;

/** The pages that lost most clicks lately, or the given one. Null while too many days are missing. */
export function reviewedPages(
  stores: TaskStores,
  site: SiteRow,
  property: SearchProperty,
  through: string,
  url: string | undefined,
): ReviewedPage[] | null {
  const { gsc } = stores;
  const weeks = { days: 7, ...periodsEnding(through, 7) };
  const months = { days: 28, ...periodsEnding(through, 28) };
  const losses = (periods: typeof weeks) =>
    losingPages(stores, site, property, periods, MOST_LOSSES).movements.map(({ key }) => key);
  const found = url === undefined ? [...new Set([...losses(weeks), ...losses(months)])] : [url];
  const addresses = shownAddresses(gsc, found);
  const week = comparePages(gsc, property, addresses, weeks);
  // Without every row of both weeks there is nothing to tell of any page.
  if (!coversAll(week, weeks.days)) return null;
  const longer = comparePages(gsc, property, addresses, months);
  const causes = pageCauses(gsc, property, longer.pages.map(pageMovement), addresses, months);
  const pages = found.map((address, at): ReviewedPage => {
    const [inWeek, inLonger] = [week.pages[at], longer.pages[at]];
    const windows = { week: reviewWindow(weeks, inWeek), longer: reviewWindow(months, inLonger) };
    const isUnusual = hasReason(causes[at]);
    return {
      url: withoutMarks((inWeek ?? inLonger)?.key ?? address),
      ...windows,
      isGone: !inWeek?.current && (isUnusual || Boolean(inWeek?.previous?.clicks)),
      isUnusual,
    };
  });
  return [...new Map(pages.map((page) => [page.url, page])).values()];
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
