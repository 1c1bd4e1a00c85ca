import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { HistoryComparison, SiteHistory, SiteHistoryInput } from '#shared/history/site-history.ts';
import { plainDate } from '#shared/plain-date.ts';
import type { SearchMetrics, SearchMovement, SearchRankings } from '#shared/search/search-changes.ts';
import { listSampledDays } from '../../collect/analytics/sampled-days.ts';
import { historyKept } from '../../sites/earlier-property.ts';
import { isSearchStale } from '../../sites/is-search-stale.ts';
import { requireSite } from '../../sites/require-site.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { pageRankings } from '../search/compare-pages.ts';
import { queryRankings } from '../search/query-rankings.ts';
import { noRankings } from '../search/row-coverage.ts';
import { countryCaveat } from '../search/search-caveats.ts';
import { compareHistory } from './compare-history.ts';
import { historyDates } from './history-dates.ts';

/** A site's saved evidence over two periods, and the pages and queries that moved most between them. */
export function siteHistory(
  stores: TaskStores,
  { siteUid, now, ...dates }: SiteHistoryInput & { now: Date },
): SiteHistory {
  const { gsc, workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  const property = searchPropertyOf(gsc, site);
  const today = { site, property, now };
  const periods = historyDates(stores, today, dates);
  const comparison = compareHistory(stores, today, periods);
  return {
    ...comparison,
    ...(property
      ? {
          pages: inPrint(pageRankings(stores, site, property, periods)),
          queries: inPrint(queryRankings(gsc, property, periods)),
        }
      : noRankings(comparison.filterScope)),
    caveats: caveatsOf(comparison, now, historyKept(gsc, site), hasSampledVisits(workspace, comparison)),
  };
}

/** Positions are shown as they come, so they come as people read them. */
function inPrint({ gains, losses, ...coverage }: SearchRankings): SearchRankings {
  const rounded = ({ position, ...metrics }: SearchMetrics) => ({
    ...metrics,
    position: position === null ? null : Math.round(100 * position) / 100,
  });
  const printed = ({ previous, current, ...movement }: SearchMovement) => ({
    ...movement,
    previous: rounded(previous),
    current: rounded(current),
  });
  return { ...coverage, gains: gains.map(printed), losses: losses.map(printed) };
}

function hasSampledVisits(workspace: WorkspaceStore, history: HistoryComparison): boolean {
  const { siteUid, ga4Property, previous, current } = history;
  return [previous, current].some(
    (period) => ga4Property !== null && listSampledDays(workspace, siteUid, ga4Property, period).length > 0,
  );
}

function caveatsOf(history: HistoryComparison, now: Date, kept: string | null, isSampled: boolean): string[] {
  const { property, filterScope, searchFrom, searchThrough, previous, current } = history;
  return [
    property !== null &&
      searchThrough === null &&
      `Nothing has been collected from Search Console yet.${kept === null ? '' : ` ${kept}.`}`,
    searchThrough !== null &&
      current.endDate > searchThrough &&
      (isSearchStale(searchThrough, now)
        ? `No Search Console figures have come in since ${plainDate(searchThrough)}.`
        : `Search Console figures reach ${plainDate(searchThrough)}. Google finishes each day two to three days later.`),
    searchFrom !== null &&
      previous.startDate < searchFrom &&
      `Search Console figures begin on ${plainDate(searchFrom)}.${kept === null ? '' : ` ${kept}.`}`,
    property !== null && countryCaveat(filterScope),
    isSampled && 'Google estimated some of the visits from a sample.',
    current.engagedDays < current.organicDays &&
      'Engaged visits are known only for days on which Analytics named every source.',
  ].filter((caveat) => typeof caveat === 'string');
}
