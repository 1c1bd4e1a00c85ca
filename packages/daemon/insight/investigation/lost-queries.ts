import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getPageQueryLosses, type PageQueryLoss } from '#engine/storage/warehouse/movements.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { PropertyScope } from '#engine/storage/warehouse/property-days.ts';
import { queryUrlsByImpressions } from '#engine/storage/warehouse/window-figures.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import { isProfileLink, pageKey, withoutMarks } from '#shared/page-address.ts';
import type { PairedQuery } from '#shared/search/investigation.ts';
import type { ComparisonCoverage } from '#shared/search/search-changes.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { ownPages } from '../../sites/own-pages.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { branchPages } from '../opportunities/branch-pages.ts';
import { searchMovement } from '../search/query-rankings.ts';
import { comparisonCoverage, coversAll } from '../search/row-coverage.ts';

/** So many other pages are named for a search. */
const MOST_COMPETING = 3;

/** For each page, given by all its addresses, the three searches that lost it most clicks. None unless every row is there. */
export function lostQueries(
  gsc: GscStore,
  { siteUid, sourceId }: PropertyScope,
  pages: readonly (readonly string[])[],
  periods: TwoPeriods & { days: number },
): PageQueryLoss[][] {
  if (!coversAll(pairCoverage(gsc, sourceId, periods), periods.days)) return pages.map(() => []);
  const windows = {
    startDate: periods.previous.startDate,
    currentStartDate: periods.current.startDate,
    endDate: periods.current.endDate,
  };
  // A page can have thousands of addresses. Who follows it by one alone gives fewer.
  const named = pages.map((addresses) => [addresses[0], addresses.length]);
  const key = `lost queries ${JSON.stringify([siteUid, named, windows])}`;
  const losses = keptUntilChanged(gsc, key, () =>
    Map.groupBy(getPageQueryLosses(gsc, siteUid, pages, windows), ({ page_url }) => page_url),
  );
  return pages.map(([first]) => losses.get(first ?? '') ?? []);
}

export function pairCoverage(gsc: GscStore, sourceId: number, periods: TwoPeriods): ComparisonCoverage {
  return comparisonCoverage(gsc, sourceId, { grain: 'query_page', filterScope: UNFILTERED }, periods);
}

/** The same, each with the site's other pages that Google showed for it in the latest period. */
export function pairedQueries(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: PropertyScope,
  pages: readonly (readonly string[])[],
  periods: TwoPeriods & { days: number },
): PairedQuery[][] {
  const { gsc, workspace } = stores;
  const losses = lostQueries(gsc, property, pages, periods);
  const ids = [...new Set(losses.flat().map(({ query_id }) => query_id))];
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
    const found = (shown.get(loss.query_id) ?? []).filter(
      ({ page_url }) => isOwn(page_url) && !isProfileLink(page_url),
    );
    const byPage = Map.groupBy(found, ({ page_url }) => pageKey(page_url));
    byPage.delete(pageKey(loss.page_url));
    const others = [...byPage.values()]
      .map((same) => ({ url: withoutMarks(same[0]!.page_url), ...searchTotals(same) }))
      .sort((a, b) => b.impressions - a.impressions)
      .slice(0, MOST_COMPETING);
    // A home page and one branch could be two pages for the same. Beside other branches they aren't.
    const areBeside = (rows: typeof others) =>
      areBranches(loss.key, [loss.page_url, ...rows.map(({ url }) => url)]);
    return areBeside(others) ? [] : others.filter((other) => !areBeside([other]));
  };
  const paired = (loss: PageQueryLoss) => ({ ...searchMovement(loss), competing: competingWith(loss) });
  return losses.map((ofPage) => ofPage.map(paired));
}
