import type { WindowPair } from '#engine/storage/warehouse/window-figures.ts';
import type { QuerySegment } from '#gsc-segments/query-classifier.ts';
import type { QuickWin, QuickWinBasis } from '#shared/daemon-registry/outputs/flight-parts.ts';
import { plural } from '#shared/plain-number.ts';
import type { RouteFreeze } from '#shared/search/investigation.ts';
import { type ClickRates, usualRate } from './click-rates.ts';

/** Figures are told for a month. */
export const BASIS_DAYS = 28;

/** How much a click is worth to a local business, by the kind of search. */
const SEGMENT_WEIGHTS: Readonly<Record<QuerySegment, number>> = {
  core_local: 1.5,
  general_service_guide: 1,
  conversational_prompt: 0.8,
  ambiguous_out_of_area: 0.3,
  brand: 0.2,
};

/** A search and a page that could rank better for it. */
export type ListedPair = WindowPair & {
  query_text: string;
  page_url: string;
  segment: QuerySegment;
  /** The site's page that stands among the first three for the search already. */
  page_above: string | null;
};

/** How far up a page can be brought with some work: by a third of its place, from 18 to 12 or from 6 to 4. */
const WITHIN_REACH = 1 / 3;

/** What better places would bring, the best first. */
export function quickWins(
  listed: readonly ListedPair[],
  rates: ClickRates,
  finalDays: number,
  freezeOf: (url: string) => RouteFreeze,
): QuickWin[] {
  const scale = BASIS_DAYS / finalDays;
  return listed
    .map((pair) => quickWin(pair, rates, scale, freezeOf(pair.page_url)))
    .sort((a, b) => b.weightedScore - a.weightedScore || b.impressions - a.impressions);
}

/** Days that are missing stop the radar. The other estimates are worth having all the same, made of those there are. */
export function quickWinBasis(days: number, finalDays: number, isLinked: boolean): QuickWinBasis {
  const basis = { windowDays: days, basisDays: BASIS_DAYS };
  const rejected = (reason: string): QuickWinBasis => ({ status: 'rejected', ...basis, reason });
  if (!isLinked) return rejected('No Search Console property is linked.');
  if (days < BASIS_DAYS)
    return rejected(`The window has ${plural(days, 'day')}, and an estimate needs ${BASIS_DAYS}.`);
  if (finalDays === 0) return rejected('No final Search Console days have been collected yet.');
  return finalDays === BASIS_DAYS
    ? { status: 'native', ...basis, reason: null }
    : {
        status: 'normalised',
        ...basis,
        reason: `Figures of ${plural(finalDays, 'day')}, counted for ${BASIS_DAYS}.`,
      };
}

function quickWin(pair: ListedPair, rates: ClickRates, scale: number, freeze: RouteFreeze): QuickWin {
  const { clicks, impressions, position, segment } = pair;
  const [first, third] = [rates.at(1), rates.at(3)];
  const gain = (ctr: number) => Math.max(0, Math.round((impressions * ctr - clicks) * scale));
  const gains = [gain(third.ctr), gain(first.ctr)].sort((a, b) => a - b) as [number, number];
  const own = [first, third].filter(({ sample }) => sample !== null).length;
  const segmentWeight = SEGMENT_WEIGHTS[segment];
  return {
    query: pair.query_text,
    page: pair.page_url,
    clicks,
    impressions,
    position,
    ctr: impressions > 0 ? clicks / impressions : 0,
    segment,
    segmentWeight,
    estimatedAdditionalClicks: {
      low: gains[0],
      high: gains[1],
      basis: own === 2 ? 'site_observed_ctr' : own === 0 ? 'default_conservative_curve' : 'mixed',
      targetPositionBest: 1,
      targetPositionWorst: 3,
    },
    weightedScore: Number((nextClicks(pair) * scale * segmentWeight).toFixed(2)),
    frozen: freeze.active,
    freezeUntil: freeze.until,
    searchVolume: null,
    reason: segment === 'core_local' ? 'A local search, which brings customers from the area.' : '',
  };
}

/** The clicks that the next step up would bring. The first place is worth as much to all, and out of reach for most. */
function nextClicks({ impressions, position }: ListedPair): number {
  return impressions * (usualRate(position * (1 - WITHIN_REACH)) - usualRate(position));
}
