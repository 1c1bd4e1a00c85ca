import type { Cannibalisation, CannibalisationUrl } from '#shared/daemon-registry/outputs/site-lenses.ts';
import { normalizePageUrl } from '#shared/page-url.ts';
import type { RouteFreeze } from '#shared/search/investigation.ts';
import { sum } from '#shared/timeline/known-values.ts';
import { remembered } from '../../sites/remembered.ts';
import type { Pair } from './search-diagnosis.ts';

/** From such a share on other pages, Google can't decide which one to show. */
const MIN_SPLIT_PERCENT = 20;
const HIGH_SPLIT_PERCENT = 40;
/** A page shown less often than this appears by chance. */
const MIN_PAGE_PERCENT = 10;
const MIN_SPLIT_IMPRESSIONS = 50;
/** Far more than anybody goes through. A large site has thousands, which would fill the answer. */
const MOST_SPLITS = 500;

export type SplitQuery = Omit<Cannibalisation, 'frozen' | 'freezeUntil' | 'observedThrough'>;

/** Queries for which Google shows several pages of the site in turn, the most divided first. */
export function splitQueries(pairs: readonly Pair[]): SplitQuery[] {
  const pageOf = remembered(normalizePageUrl);
  return [...Map.groupBy(pairs, ({ query_id }) => query_id)]
    .filter(([, rows]) => rows.length > 1)
    .flatMap(([queryId, found]): SplitQuery[] => {
      const rows = pagesOf(found, pageOf);
      const totalImpressions = sum(rows.map(({ impressions }) => impressions));
      const share = (impressions: number) => Math.round((1000 * impressions) / totalImpressions) / 10;
      const pages = rows
        .map(
          (row): CannibalisationUrl => ({
            url: row.page_url,
            clicks: row.clicks,
            impressions: row.impressions,
            position: Math.round(10 * row.position) / 10,
            impressionSharePct: share(row.impressions),
          }),
        )
        .filter(({ impressionSharePct }) => impressionSharePct >= MIN_PAGE_PERCENT)
        .sort((a, b) => b.impressions - a.impressions || a.url.localeCompare(b.url));
      const [primary, ...competing] = pages;
      if (!primary || competing.length === 0 || totalImpressions < MIN_SPLIT_IMPRESSIONS) return [];
      const nonPrimarySharePct = share(totalImpressions - primary.impressions);
      if (nonPrimarySharePct < MIN_SPLIT_PERCENT) return [];
      return [
        {
          id: `split-${queryId}`,
          query: rows[0]!.query_text,
          severity: nonPrimarySharePct >= HIGH_SPLIT_PERCENT ? 'high' : 'medium',
          totalImpressions,
          nonPrimarySharePct,
          primary,
          competing,
        },
      ];
    })
    .sort((a, b) => splitImpressions(b) - splitImpressions(a))
    .slice(0, MOST_SPLITS);
}

function splitImpressions({ totalImpressions, nonPrimarySharePct }: SplitQuery): number {
  return totalImpressions * nonPrimarySharePct;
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

/** One row for each page: campaigns add their marks to its address, and each spelling is counted apart. */
function pagesOf(rows: readonly Pair[], pageOf: (url: string) => string): Pair[] {
  const pages = Map.groupBy(rows, ({ page_url }) => pageOf(page_url));
  if (pages.size === rows.length) return [...rows];
  return [...pages.values()].map((spellings) => {
    const usual = spellings.reduce((best, row) => (row.impressions > best.impressions ? row : best));
    const impressions = sum(spellings.map((row) => row.impressions));
    const weighted = sum(spellings.map((row) => row.position * row.impressions));
    return {
      ...usual,
      clicks: sum(spellings.map(({ clicks }) => clicks)),
      impressions,
      position: impressions > 0 ? weighted / impressions : usual.position,
    };
  });
}
