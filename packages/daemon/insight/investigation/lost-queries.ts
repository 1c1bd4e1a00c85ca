import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getPageQueryLosses, type PageQueryLoss } from '#engine/storage/warehouse/movements.ts';
import { queryUrlsByImpressions } from '#engine/storage/warehouse/window-figures.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import { otherAddresses, pageKey } from '#shared/page-address.ts';
import type { PairedQuery } from '#shared/search/investigation.ts';
import { searchMovement } from '../search/query-rankings.ts';

/** So many other pages are named for a search. */
const MOST_COMPETING = 3;

interface OtherPages {
  isOwn(page: string): boolean;
  areBranches(query: string, pages: readonly string[]): boolean;
}

/**
 * The three searches that lost each page most clicks, with the site's other pages that Google showed for them in the
 * latest period. By the page's address.
 */
export function lostQueriesOfPages(
  gsc: GscStore,
  siteUid: string,
  addresses: string[],
  { previous, current }: TwoPeriods,
  { isOwn, areBranches }: OtherPages,
): Map<string, PairedQuery[]> {
  const key = `lost queries ${JSON.stringify([siteUid, addresses, previous, current])}`;
  const { losses, shown } = keptUntilChanged(gsc, key, () => {
    const pages = addresses.map((address) => [address, ...otherAddresses(address)]);
    const losses = getPageQueryLosses(gsc, siteUid, pages, {
      startDate: previous.startDate,
      currentStartDate: current.startDate,
      endDate: current.endDate,
    });
    const ids = [...new Set(losses.map(({ query_id }) => query_id))];
    const urls = queryUrlsByImpressions(gsc, siteUid, ids, current.startDate, current.endDate);
    return { losses, shown: Map.groupBy(urls, ({ query_id }) => query_id) };
  });
  const competingWith = (loss: PageQueryLoss): PairedQuery['competing'] => {
    const pages = new Set([pageKey(loss.page_url)]);
    const others = (shown.get(loss.query_id) ?? [])
      .filter(({ page_url }) => {
        const page = pageKey(page_url);
        const isNew = !pages.has(page) && isOwn(page_url);
        pages.add(page);
        return isNew;
      })
      .slice(0, MOST_COMPETING)
      .map(({ page_url: url, clicks, impressions, position }) => ({ url, clicks, impressions, position }));
    // A home page and one branch could be two pages for the same. Beside other branches they aren't.
    const areBeside = (rows: typeof others) =>
      areBranches(loss.key, [loss.page_url, ...rows.map(({ url }) => url)]);
    return areBeside(others) ? [] : others.filter((other) => !areBeside([other]));
  };
  const found = losses.map((loss) => ({
    page: loss.page_url,
    query: { ...searchMovement(loss), competing: competingWith(loss) },
  }));
  return new Map(
    [...Map.groupBy(found, ({ page }) => page)].map(([page, rows]) => [page, rows.map(({ query }) => query)]),
  );
}
