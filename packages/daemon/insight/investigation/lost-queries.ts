import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getPageQueryLosses, type PageQueryLoss } from '#engine/storage/warehouse/movements.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { PropertyScope } from '#engine/storage/warehouse/property-days.ts';
import { queryUrlsByImpressions } from '#engine/storage/warehouse/window-figures.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import { otherAddresses, pageKey } from '#shared/page-address.ts';
import type { PairedQuery } from '#shared/search/investigation.ts';
import type { ComparisonCoverage } from '#shared/search/search-changes.ts';
import { ownPages } from '../../sites/own-pages.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { branchPages } from '../opportunities/branch-pages.ts';
import { searchMovement } from '../search/query-rankings.ts';
import { comparisonCoverage, coversAll } from '../search/row-coverage.ts';

/** So many other pages are named for a search. */
const MOST_COMPETING = 3;

/** The three searches that lost each page most clicks. None unless every row is there. */
export function lostQueries(
  gsc: GscStore,
  { siteUid, sourceId }: PropertyScope,
  addresses: readonly string[],
  periods: TwoPeriods & { days: number },
): PageQueryLoss[] {
  if (!coversAll(pairCoverage(gsc, sourceId, periods), periods.days)) return [];
  const pages = addresses.map((address) => [address, ...otherAddresses(address)]);
  const windows = {
    startDate: periods.previous.startDate,
    currentStartDate: periods.current.startDate,
    endDate: periods.current.endDate,
  };
  const key = `lost queries ${JSON.stringify([siteUid, addresses, windows])}`;
  return keptUntilChanged(gsc, key, () => getPageQueryLosses(gsc, siteUid, pages, windows));
}

export function pairCoverage(gsc: GscStore, sourceId: number, periods: TwoPeriods): ComparisonCoverage {
  return comparisonCoverage(gsc, sourceId, { grain: 'query_page', filterScope: UNFILTERED }, periods);
}

/** The same by the page's address, each with the site's other pages that Google showed for it in the latest period. */
export function pairedQueries(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: PropertyScope,
  addresses: readonly string[],
  periods: TwoPeriods & { days: number },
): Map<string, PairedQuery[]> {
  const { gsc, workspace } = stores;
  const losses = lostQueries(gsc, property, addresses, periods);
  const ids = [...new Set(losses.map(({ query_id }) => query_id))];
  const { siteUid } = property;
  const { startDate, endDate } = periods.current;
  const shown = keptUntilChanged(
    gsc,
    `pages shown ${JSON.stringify([siteUid, ids, startDate, endDate])}`,
    () =>
      Map.groupBy(queryUrlsByImpressions(gsc, siteUid, ids, startDate, endDate), ({ query_id }) => query_id),
  );
  const isOwn = ownPages(stores, site);
  const areBranches = branchPages(workspace, site);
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
  const paired = (loss: PageQueryLoss) => ({ ...searchMovement(loss), competing: competingWith(loss) });
  const byPage = Map.groupBy(losses, ({ page_url }) => page_url);
  return new Map([...byPage].map(([page, rows]) => [page, rows.map(paired)]));
}
