import { textsOf } from '#engine/storage/warehouse/interned-texts.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { getQuerySegments } from '#engine/storage/warehouse/segment-figures.ts';
import { queryImpressions, type WindowPair, windowPairs } from '#engine/storage/warehouse/window-figures.ts';
import { deadAddresses } from '#engine/storage/workspace/alerts.ts';
import { listReleases } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { QuerySegment } from '#gsc-segments/query-classifier.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { QuickWin, QuickWinBasis } from '#shared/daemon-registry/outputs/flight-parts.ts';
import type { Cannibalisation } from '#shared/daemon-registry/outputs/site-lenses.ts';
import { type Period, periodEnding } from '#shared/history/periods.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { isProfileLink, pageKey, withoutMarks } from '#shared/page-address.ts';
import { remembered } from '#shared/remembered.ts';
import type { OpportunityRadar } from '#shared/search/opportunity-radar.ts';
import { sumOf } from '#shared/sum.ts';
import { pageFreezes } from '../../releases/page-freezes.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { isSearchStale } from '../../sites/is-search-stale.ts';
import { ownPages, propertyOrigins } from '../../sites/own-pages.ts';
import { type SearchProperty, searchPropertyOf } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { periodCoverage } from '../search/row-coverage.ts';
import { branchPages } from './branch-pages.ts';
import { ClickRates, isSoughtOut, MIN_CTR_SAMPLE } from './click-rates.ts';
import { ownNameFinder, ownTermsOf } from './own-name.ts';
import { BASIS_DAYS, type ListedPair, quickWinBasis, quickWins } from './quick-wins.ts';
import {
  type FoundSplit,
  pagesOf,
  type SplitQuery,
  splitFreeze,
  splitOf,
  worstSplits,
} from './split-queries.ts';

/** What a site could gain in search, worked out of the searches that it has. */
export interface SearchDiagnosis {
  window: Period & { days: number };
  dataThrough: string | null;
  radar: OpportunityRadar;
  /** The best first */
  quickWins: QuickWin[];
  basis: QuickWinBasis;
  cannibalisation: Cannibalisation[];
}

const BEST_POSITION = 4;
const WORST_POSITION = 20;
const WEEK = 7;
const RADAR_POSITIONS = [10, 8, 5];

/** What a query and a page need in 28 days to count; more on a large site, whose answer would grow without end. */
const MIN_IMPRESSIONS = 10;
const MOST_PAIRS = 2000;

export function searchDiagnosis(
  { gsc, workspace }: TaskStores,
  site: SiteRow,
  days: number,
  now: Date,
): SearchDiagnosis {
  const property = searchPropertyOf(gsc, site);
  const dataThrough = property?.dataThrough ?? null;
  const window = { days, ...periodEnding(dataThrough ?? pacificDateOf(now), days) };
  const coverage = property
    ? periodCoverage(gsc, property.sourceId, { grain: 'query_page', filterScope: UNFILTERED }, window)
    : { finalDays: 0, truncatedDays: 0 };
  const { listed, rates, minImpressions, splits } =
    property && dataThrough
      ? readPairs({ gsc, workspace }, site, property, window)
      : { listed: [], rates: new ClickRates(), minImpressions: MIN_IMPRESSIONS, splits: [] };
  const freezeOf = pageFreezes(listReleases(workspace, site.site_uid), dayOfSite(site, now));
  const areBranches = branchPages(workspace, site);
  const wins = listed.filter(
    ({ query_text: query, page_url: page, page_above: above }) =>
      // The search counts as well: for “physio geelong”, the page about Ballarat is to stay below Geelong's.
      above === null || areBranches(query, [above, page, query]),
  );
  const basis = quickWinBasis(days, coverage.finalDays, property !== null);
  return {
    window,
    dataThrough,
    radar: {
      startDate: window.startDate,
      windowDays: days,
      ...coverage,
      linked: property !== null,
      stale: dataThrough !== null && isSearchStale(dataThrough, now),
      minImpressions,
      minCtrSample: MIN_CTR_SAMPLE,
      targets: RADAR_POSITIONS.map((position) => ({ position, ...rates.at(position) })),
    },
    quickWins: basis.status === 'rejected' ? [] : quickWins(wins, rates, coverage.finalDays, freezeOf),
    basis,
    cannibalisation: splits
      .filter(({ query, primary, competing }) => {
        const pages = [primary, ...competing].map(({ url }) => url);
        return !areBranches(query, pages, true);
      })
      .map((split) => ({
        ...split,
        ...splitFreeze(split, freezeOf),
        observedThrough: dataThrough!,
      })),
  };
}

interface ReadPairs {
  /** Those that could rank better and were shown often enough to count. */
  listed: ListedPair[];
  rates: ClickRates;
  minImpressions: number;
  splits: SplitQuery[];
}

/** All that takes long on a large site, which is why it is worked out once for each state of the warehouse. */
function readPairs(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
  { startDate, endDate, days }: SearchDiagnosis['window'],
): ReadPairs {
  const { gsc, workspace } = stores;
  const ruleset = site.gsc_ruleset_hash;
  // Until the owner says which searches are for the brand, they are told by its name.
  const ownTerms = site.brand_exclude_regex ? null : ownTermsOf(workspace, site);
  // The exact address counts: of "/menu/" and "/menu", one can be gone and the other there.
  const dead = new Set(deadAddresses(workspace, site.site_uid).map(withoutMarks));
  const rules = [ruleset, site.name, site.domain, ownTerms, propertyOrigins(stores, site).own, [...dead]];
  const { siteUid, sourceId, filterScope } = property;
  const key = `pairs ${JSON.stringify([siteUid, sourceId, filterScope, startDate, endDate, rules])}`;
  return keptUntilChanged(gsc, key, () => {
    const segments = ruleset ? getQuerySegments(gsc, siteUid, ruleset) : new Map<number, QuerySegment>();
    const isForOwnName = ownTerms ? ownNameFinder(site, ownTerms) : () => false;
    const queryOf = (id: number) => textsOf(gsc, 'query', [id]).get(id)!;
    const urlOf = remembered((id: number) => textsOf(gsc, 'page', [id]).get(id)!);
    const pageOf = remembered((id: number) => pageKey(urlOf(id)));
    const isOwnAddress = ownPages(stores, site);
    const isOwn = remembered((id: number) => isOwnAddress(urlOf(id)));
    const nameOf = remembered((id: number) => withoutMarks(urlOf(id)));
    const isDead = (id: number) => dead.has(nameOf(id));
    const isResult = ({ page_id }: WindowPair) => !isProfileLink(urlOf(page_id));
    /** A page that moved is shown no more, and competes with nothing. */
    const isStillShown = ({ last_date }: WindowPair) => last_date > addDays(endDate, -WEEK);
    const rates = new ClickRates();
    const reachable: (WindowPair & { above: number | null })[] = [];
    const found: FoundSplit[] = [];
    for (const ofQuery of byQuery(windowPairs(gsc, siteUid, sourceId, startDate, endDate))) {
      const pairs = ofQuery.filter(({ page_id }) => isOwn(page_id));
      const living = pairs.filter(({ page_id }) => !isDead(page_id));
      const pages = pagesOf(living, pageOf);
      const main = mostShown(pages);
      if (!main) continue;
      const results = pagesOf(living.filter(isResult), pageOf);
      const first = mostShown(results.filter(isStillShown).filter(isAtTop));
      // By its own place in the results, not by the mean with its link on the map.
      const places = new Map(results.map((page) => [pageOf(page.page_id), page]));
      const ranked = pages.map((page) => places.get(pageOf(page.page_id)) ?? page);
      for (const page of ranked.filter((page) => isReachable(page, days))) {
        // One that is shown less than half as often is above it only now and then, or for the people nearby.
        const isBelow = first !== undefined && 2 * first.impressions >= page.impressions;
        reachable.push({ ...page, above: isBelow ? first.page_id : null });
      }
      const queryId = main.query_id;
      // "Carpet Cleaning Geelong" is a name too, and what everybody searches for.
      if (isAtTop(main) && isForOwnName(queryOf(queryId))) segments.set(queryId, 'brand');
      if (segments.get(queryId) === 'brand') continue;
      if (!isSoughtOut(main)) for (const page of pages) rates.add(page);
      const appearances = sumOf(ofQuery, ({ impressions }) => impressions);
      const shown = pagesOf(pairs.filter(isResult), pageOf).filter(isStillShown);
      const split = splitOf(shown, appearances, nameOf);
      if (split) found.push(split);
    }
    const minImpressions = leastImpressions(reachable, days);
    const listed = reachable.filter(({ impressions }) => impressions >= leastOf(minImpressions, days));
    const foundIds = found.map(({ queryId }) => queryId);
    const timesShown = queryImpressions(gsc, property, foundIds, startDate, endDate);
    // Searches can have shown a page at different addresses. It goes by the one that was shown most.
    const rising = listed.toSorted((a, b) => a.impressions - b.impressions);
    const addresses = new Map(rising.map(({ page_id }) => [pageOf(page_id), nameOf(page_id)]));
    return {
      listed: listed.map(({ above, ...pair }) => ({
        ...pair,
        page_above: above === null ? null : urlOf(above),
        query_text: queryOf(pair.query_id),
        page_url: addresses.get(pageOf(pair.page_id))!,
        segment: segments.get(pair.query_id) ?? 'general_service_guide',
      })),
      rates,
      minImpressions,
      splits: worstSplits(found, timesShown, queryOf),
    };
  });
}

function* byQuery(pairs: Iterable<WindowPair>): Generator<WindowPair[]> {
  let ofQuery: WindowPair[] = [];
  for (const pair of pairs) {
    if (ofQuery.length > 0 && ofQuery[0]!.query_id !== pair.query_id) {
      yield ofQuery;
      ofQuery = [];
    }
    ofQuery.push(pair);
  }
  if (ofQuery.length > 0) yield ofQuery;
}

function mostShown(pages: readonly WindowPair[]): WindowPair | undefined {
  return pages.toSorted((a, b) => b.impressions - a.impressions)[0];
}

function isAtTop({ position }: WindowPair): boolean {
  return position < BEST_POSITION;
}

/** Whether a pair ranks nearly well enough, and was shown often enough to count on any site. */
function isReachable({ position, impressions }: WindowPair, days: number): boolean {
  return (
    position >= BEST_POSITION && position <= WORST_POSITION && impressions >= leastOf(MIN_IMPRESSIONS, days)
  );
}

/** What some impressions in 28 days are in another number of days. */
function leastOf(impressions: number, days: number): number {
  return (impressions * days) / BASIS_DAYS;
}

/** Half the rows of a large site were shown a dozen times. Leaving out the rarest costs least. */
function leastImpressions(reachable: readonly WindowPair[], days: number): number {
  const shown = reachable.map(({ impressions }) => (impressions * BASIS_DAYS) / days).sort((a, b) => b - a);
  return Math.max(MIN_IMPRESSIONS, Math.ceil(shown[MOST_PAIRS] ?? 0));
}
