import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import type { PropertyDay, PropertyScope } from '#engine/storage/warehouse/property-days.ts';
import {
  getQueryDays,
  getSegmentFigures,
  type QueryDay,
  type SegmentFigures,
} from '#engine/storage/warehouse/segment-figures.ts';
import type { SearchSegments } from '#shared/daemon-registry/outputs/flight-parts.ts';
import type { SiteSegmentationSettings } from '#shared/daemon-registry/outputs/sites.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { sumOf } from '#shared/sum.ts';

/** A window's queries: their sums day by day, and by kind of search. */
export interface ListedQueries {
  days: QueryDay[];
  segments: SegmentFigures[];
}

export function listedQueries(
  gsc: GscStore,
  property: PropertyScope,
  rulesetHash: string,
  { startDate, endDate }: { startDate: string; endDate: string },
): ListedQueries {
  return {
    days: getQueryDays(gsc, property, rulesetHash, startDate, endDate),
    segments: getSegmentFigures(gsc, property, rulesetHash, startDate, endDate),
  };
}

type Classification = Pick<SearchSegments, 'classification' | 'missingTerms' | 'classificationNote'>;

/** Without a site's own terms nobody can tell its brand, or its places, from any other word. */
export function classificationOf(
  hasBrand: boolean,
  { effectiveServiceAreaTerms }: Pick<SiteSegmentationSettings, 'effectiveServiceAreaTerms'>,
  isSorted: boolean,
): Classification {
  const hasAreas = effectiveServiceAreaTerms.length > 0;
  const missingTerms = [
    ...(hasBrand ? [] : ['brand' as const]),
    ...(hasAreas ? [] : ['service_areas' as const]),
  ];
  if (!isSorted) {
    return {
      classification: 'not_classified',
      missingTerms,
      classificationNote: 'The searches are being sorted by kind.',
    };
  }
  const notes = {
    both: 'No brand terms and no service areas are set, so searches for the brand and most local ones count among the others.',
    brand: 'No brand terms are set, so searches for the brand count among the others.',
    areas: 'No service areas are set, so most local searches count among the others.',
  };
  if (missingTerms.length === 2) {
    return { classification: 'not_classified', missingTerms, classificationNote: notes.both };
  }
  if (missingTerms.length === 1) {
    return {
      classification: 'partial',
      missingTerms,
      classificationNote: hasBrand ? notes.areas : notes.brand,
    };
  }
  return { classification: 'classified', missingTerms, classificationNote: null };
}

/**
 * The listed queries beside the totals of the property. Google leaves rare queries out: what they lack is summed over
 * the days that have both.
 */
export function searchSegments(
  rangeDays: number,
  totals: readonly PropertyDay[],
  pageTotals: { clicks: number; impressions: number } | null,
  queries: ListedQueries | null,
  classification: Classification,
): SearchSegments {
  const listed = new Map(queries?.days.map((day) => [day.date, day]));
  const both = totals.filter(({ date }) => listed.has(date));
  const clicks = knownSum(totals, ({ clicks }) => clicks);
  const unattributed = (key: 'clicks' | 'impressions') =>
    knownSum(both, (day) => Math.max(0, day[key] - listed.get(day.date)![key]));
  const unattributedClicks = unattributed('clicks');
  const unattributedImpressions = unattributed('impressions');
  const attributed = queries && queries.days.length > 0 ? queries.days : null;
  const attributedClicks = attributed && sumOf(attributed, (day) => day.clicks);
  const attributedImpressions = attributed && sumOf(attributed, (day) => day.impressions);
  const allClicks = (attributedClicks ?? 0) + (unattributedClicks ?? 0);
  const allImpressions = (attributedImpressions ?? 0) + (unattributedImpressions ?? 0);
  return {
    rangeDays,
    propertyAnchorClicks: clicks,
    propertyAnchorImpressions: knownSum(totals, ({ impressions }) => impressions),
    pageAnchorClicks: pageTotals?.clicks ?? null,
    pageAnchorImpressions: pageTotals?.impressions ?? null,
    attributedClicks,
    attributedImpressions,
    unattributedClicks,
    unattributedImpressions,
    unattributedSharePct: unattributedClicks === null ? null : percent(unattributedClicks, allClicks),
    ...classification,
    buckets: buckets(queries?.segments ?? []).map(({ segment, position, ...figures }) => ({
      segment,
      ...figures,
      shareClicksPct: percent(figures.clicks, allClicks),
      shareImpressionsPct: percent(figures.impressions, allImpressions),
      avgPosition: position,
    })),
  };
}

type Bucket = SegmentFigures & { segment: NonNullable<SegmentFigures['segment']> };

/** Most clicks first. Queries that are still to be sorted count as general ones, where most of them belong. */
function buckets(segments: readonly SegmentFigures[]): Bucket[] {
  const general = 'general_service_guide';
  const named = Map.groupBy(segments, ({ segment }) => segment ?? general);
  return [...named]
    .map(([segment, parts]): Bucket => {
      return { segment, ...searchTotals(parts), queryCount: sumOf(parts, (part) => part.queryCount) };
    })
    .sort((a, b) => b.clicks - a.clicks || b.impressions - a.impressions);
}

function knownSum<Item>(items: readonly Item[], value: (item: Item) => number): number | null {
  return items.length > 0 ? sumOf(items, value) : null;
}

function percent(part: number, whole: number): number | null {
  return whole > 0 ? Math.round((1000 * part) / whole) / 10 : null;
}
