import type { WindowPair } from '#engine/storage/warehouse/window-figures.ts';
import type { Cannibalisation, CannibalisationUrl } from '#shared/daemon-registry/outputs/site-lenses.ts';
import type { RouteFreeze } from '#shared/search/investigation.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { sumOf } from '#shared/sum.ts';

/** From such a share on other pages, Google can't decide which one to show. */
const MIN_SPLIT_PERCENT = 20;
const HIGH_SPLIT_PERCENT = 40;
/** A page shown less often than this appears by chance. */
const MIN_PAGE_PERCENT = 10;
const MIN_SPLIT_IMPRESSIONS = 50;
/** Far more than anybody goes through. A large site has thousands, which would fill the answer. */
const MOST_SPLITS = 500;

export type SplitQuery = Omit<Cannibalisation, 'frozen' | 'freezeUntil' | 'observedThrough'>;

/** One of which nobody has looked yet how often its pages were shown below one another. */
export interface FoundSplit extends Omit<SplitQuery, 'query' | 'severity'> {
  queryId: number;
  /** How often all pages were shown for it, counted one by one. */
  appearances: number;
}

/** What Google shows of a query, if that are several pages of the site. */
export function splitOf(
  pages: readonly WindowPair[],
  appearances: number,
  nameOf: (pageId: number) => string,
): FoundSplit | null {
  const [first] = pages;
  const totalImpressions = sumOf(pages, ({ impressions }) => impressions);
  if (!first || pages.length === 1 || totalImpressions < MIN_SPLIT_IMPRESSIONS) return null;
  const share = (impressions: number) => Math.round((1000 * impressions) / totalImpressions) / 10;
  const [primary, ...competing] = pages
    .filter(({ impressions }) => share(impressions) >= MIN_PAGE_PERCENT)
    .map(
      (row): CannibalisationUrl => ({
        url: nameOf(row.page_id),
        clicks: row.clicks,
        impressions: row.impressions,
        position: Math.round(10 * row.position) / 10,
        impressionSharePct: share(row.impressions),
      }),
    )
    .sort((a, b) => b.impressions - a.impressions || a.url.localeCompare(b.url));
  if (!primary || competing.length === 0) return null;
  const nonPrimarySharePct = share(totalImpressions - primary.impressions);
  if (nonPrimarySharePct < MIN_SPLIT_PERCENT) return null;
  return {
    id: `split-${first.query_id}`,
    queryId: first.query_id,
    appearances,
    totalImpressions,
    nonPrimarySharePct,
    primary,
    competing,
  };
}

/**
 * The most divided first, without those whose pages Google mostly shows below one another: there the site has two places
 * in the results, and merging the pages would lose one.
 */
export function worstSplits(
  splits: readonly FoundSplit[],
  /** How often the site was shown for each query, however many of its pages at once. */
  timesShown: ReadonlyMap<number, number>,
  textOf: (queryId: number) => string,
): SplitQuery[] {
  return splits
    .map((split) => {
      const below = Math.max(0, split.appearances - (timesShown.get(split.queryId) ?? 0));
      const instead = split.totalImpressions - split.primary.impressions - below;
      return { split, instead, percent: (100 * instead) / (split.totalImpressions - below) };
    })
    .filter(({ instead, percent }) => instead > 0 && percent >= MIN_SPLIT_PERCENT)
    .sort((a, b) => b.instead - a.instead)
    .slice(0, MOST_SPLITS)
    .map(({ split: { queryId, appearances: _all, ...split }, percent }) => ({
      ...split,
      severity: percent >= HIGH_SPLIT_PERCENT ? 'high' : 'medium',
      query: textOf(queryId),
    }));
}

/** A split can be mended once none of its pages is frozen any more. */
export function splitFreeze(
  { primary, competing }: SplitQuery,
  freezeOf: (url: string) => RouteFreeze,
): Pick<Cannibalisation, 'frozen' | 'freezeUntil'> {
  const ends = [primary, ...competing]
    .map(({ url }) => freezeOf(url))
    .filter(({ active }) => active)
    .map(({ until }) => until);
  return {
    frozen: ends.length > 0,
    freezeUntil: ends.includes(null) ? null : (ends.sort().at(-1) ?? null),
  };
}

/** One row for each page: Search Console counts each of its addresses apart. */
export function pagesOf(rows: readonly WindowPair[], pageOf: (pageId: number) => string): WindowPair[] {
  const pages = Map.groupBy(rows, ({ page_id }) => pageOf(page_id));
  if (pages.size === rows.length) return [...rows];
  return [...pages.values()].map((spellings) => {
    const usual = spellings.reduce((best, row) => (row.impressions > best.impressions ? row : best));
    const totals = searchTotals(spellings);
    const lastDates = spellings.map((row) => row.last_date).sort();
    return {
      ...usual,
      ...totals,
      position: totals.position ?? usual.position,
      last_date: lastDates.at(-1)!,
    };
  });
}
