import type { SearchAutopsy } from '#shared/search/investigation.ts';
import type { Compared, SearchMetrics } from '#shared/search/search-changes.ts';

export type AutopsyFactor = SearchAutopsy['factors'][number];

/** Splits a loss of clicks into fewer impressions and a lower click-through rate. Null stands for periods with a day missing. */
export function searchAutopsy(compared: Compared | null, isStale: boolean): Omit<SearchAutopsy, 'next'> {
  const nothing = { factors: [], positionChange: null };
  if (compared === null) return { state: 'incomplete', ...nothing };
  if (isStale) return { state: 'stale', ...nothing };
  const { previous, current } = compared;
  const positionChange =
    previous.position === null || current.position === null ? null : current.position - previous.position;
  if (current.clicks >= previous.clicks) return { state: 'no_decline', factors: [], positionChange };
  return { state: 'decline', factors: lossFactors(previous, current), positionChange };
}

/**
 * The change of impressions counts at the mean of both click-through rates, and the rest of the loss is the rate's, so
 * that both add up to it. Without any impressions now there is no rate to compare. The largest loss comes first.
 */
export function lossFactors(previous: Counts, current: Counts): AutopsyFactor[] {
  const change = current.clicks - previous.clicks;
  const impressions = { previous: previous.impressions, current: current.impressions };
  if (current.impressions === 0) {
    return [{ metric: 'impressions', ...impressions, estimatedClickChange: change }];
  }
  const [before, after] = [previous, current].map((period) => period.clicks / period.impressions) as [
    number,
    number,
  ];
  const byImpressions = toCents(((current.impressions - previous.impressions) * (before + after)) / 2);
  const factors: AutopsyFactor[] = [
    { metric: 'impressions', ...impressions, estimatedClickChange: byImpressions },
    {
      metric: 'ctrPercent',
      previous: 100 * before,
      current: 100 * after,
      estimatedClickChange: toCents(change - byImpressions),
    },
  ];
  return factors.sort((a, b) => a.estimatedClickChange - b.estimatedClickChange);
}

type Counts = Pick<SearchMetrics, 'clicks' | 'impressions'>;

/** As they are shown. Two that look the same are the same. */
function toCents(clicks: number): number {
  return Math.round(100 * clicks) / 100;
}
