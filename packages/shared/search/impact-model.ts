import { normalizeKeyword } from '../canonical-text.ts';
import { sumOf } from '../sum.ts';
import type { OpportunityRadar } from './opportunity-radar.ts';

/** What would the pages just outside the top ten gain at a better position, as often as they are shown now? */

export interface ImpactRow {
  query: string;
  pageUrl: string;
  segment: string;
  position: number | null;
  impressions: number;
  clicks: number;
  frozen?: boolean | undefined;
  frozenUntil?: string | null | undefined;
}

type Counts = Pick<ImpactRow, 'impressions' | 'clicks'>;
export type ImpactTarget = OpportunityRadar['targets'][number];

export interface RadarPage<Row extends ImpactRow = ImpactRow> extends Counts {
  url: string;
  /** Weighted by how often each of its queries showed the page */
  position: number;
  queries: number;
  frozen: boolean;
  /** Clicks more than now, never fewer than none */
  extra: number;
  /** The row with the most impressions */
  lead: Row;
  rows: Row[];
}

export interface Contribution extends Counts {
  url: string;
  queries: number;
  /** Those that other chosen pages rank for too */
  excluded: number;
}

export interface Cohort extends Counts {
  contributions: Contribution[];
  queries: number;
  shared: number;
  /** The frozen pages, chosen or not */
  frozen: number;
}

export interface ImpactEstimate {
  modelled: number;
  /** Below 0 where the page does better than the target's rate */
  change: number;
}

const TARGET_POSITIONS = [10, 8, 5];

/** One key for one query, however it was typed. */
export function queryKey(query: string): string {
  return normalizeKeyword(query);
}

/** Null without impressions: nobody could have clicked. Nothing is rounded. */
export function impactEstimate(
  { impressions, clicks }: Counts,
  { ctr }: Pick<ImpactTarget, 'ctr'>,
): ImpactEstimate | null {
  if (impressions === 0) return null;
  // Rates are compared first: 100 × 0.07 is a hair above 7.
  const modelled = clicks / impressions === ctr ? clicks : impressions * ctr;
  return { modelled, change: modelled - clicks };
}

/** The pages at positions 11 to 20, those that could gain most first and frozen ones last. */
export function radarPages<Row extends ImpactRow>(
  wins: readonly Row[],
  target: ImpactTarget,
  minImpressions = 1,
): RadarPage<Row>[] {
  const qualifying = wins.filter((row) => qualifies(row, minImpressions));
  return [...Map.groupBy(qualifying, ({ pageUrl }) => pageUrl)]
    .map(([url, rows]): RadarPage<Row> => {
      const impressions = sumOf(rows, (row) => row.impressions);
      const counts = { impressions, clicks: sumOf(rows, (row) => row.clicks) };
      return {
        url,
        position: sumOf(rows, (row) => row.position! * row.impressions) / impressions,
        ...counts,
        queries: rows.length,
        frozen: rows.some((row) => row.frozen || row.frozenUntil),
        extra: Math.max(0, impactEstimate(counts, target)!.change),
        lead: rows.reduce((lead, row) => (row.impressions > lead.impressions ? row : lead)),
        rows,
      };
    })
    .sort(
      (a, b) =>
        Number(a.frozen) - Number(b.frozen) ||
        b.extra - a.extra ||
        a.position - b.position ||
        a.url.localeCompare(b.url, 'en-AU'),
    );
}

/** The positions that a rate is known for, or soundly assumed. */
export function impactTargets({ targets, minCtrSample }: Pick<OpportunityRadar, 'targets' | 'minCtrSample'>) {
  return TARGET_POSITIONS.flatMap((position) => {
    const target = targets.find((each) => each.position === position);
    if (!target || !(target.ctr >= 0 && target.ctr <= 1)) return [];
    const { sample } = target;
    const isSound = sample === null || (Number.isSafeInteger(sample) && sample >= minCtrSample);
    return isSound ? [target] : [];
  });
}

/** The chosen pages together. A query that several of them rank for counts for none: nobody clicks it twice. */
export function impactCohort(pages: readonly RadarPage[], selection: ReadonlySet<string>): Cohort {
  const chosen = pages.filter(({ url, frozen }) => !frozen && selection.has(url));
  const pageOf = new Map<string, string>();
  const shared = new Set<string>();
  for (const { url, rows } of chosen) {
    for (const { query } of rows) {
      const key = queryKey(query);
      if ((pageOf.get(key) ?? url) !== url) shared.add(key);
      pageOf.set(key, url);
    }
  }
  const contributions = chosen.map(({ url, rows }): Contribution => {
    const own = rows.filter(({ query }) => !shared.has(queryKey(query)));
    const keys = new Set(rows.map(({ query }) => queryKey(query)));
    return {
      url,
      queries: keys.difference(shared).size,
      excluded: keys.intersection(shared).size,
      impressions: sumOf(own, (row) => row.impressions),
      clicks: sumOf(own, (row) => row.clicks),
    };
  });
  return {
    contributions,
    clicks: sumOf(contributions, (each) => each.clicks),
    impressions: sumOf(contributions, (each) => each.impressions),
    queries: pageOf.size - shared.size,
    shared: shared.size,
    frozen: pages.filter(({ frozen }) => frozen).length,
  };
}

function qualifies(
  { segment, query, pageUrl, position, impressions, clicks }: ImpactRow,
  minImpressions: number,
) {
  return (
    segment !== 'brand' &&
    query.trim() !== '' &&
    pageUrl.trim() !== '' &&
    position !== null &&
    position > 10 &&
    position <= 20 &&
    Number.isSafeInteger(impressions) &&
    impressions >= minImpressions &&
    Number.isSafeInteger(clicks) &&
    clicks >= 0 &&
    clicks <= impressions
  );
}
